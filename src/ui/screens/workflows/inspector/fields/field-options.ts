/*
 * Works out what a field of a step offers for choice, and finds the tool or table that a step has
 * chosen. Fields of database and connector steps get their options from what StepResources holds
 * at the moment; others use the fixed list in their descriptor. The functions only read the
 * resources, so lists that are not loaded give no options until the caller asks again.
 */
import { qualifiedName } from '#shared/data-sources/identifiers';
import type { ConnectorTool } from '#shared/records/connector';
import type { DatabaseTable } from '#shared/records/data-source';
import type { StepFieldDescriptor } from '#shared/steps/step-editor';
import { counted } from '#shared/text/counted';
import type { WorkflowStep } from '#shared/workflow/definition';
import { stringInput } from '#shared/workflow/step-inputs';

import type { SelectOption } from '../../../../kit/select/select-option';
import { connectorIdOf, isDatabaseType } from '../step-kinds';
import type { StepResources } from '../step-resources';

type Options = readonly SelectOption<string>[];

/** What can be chosen in a field: what the catalogue lists, or what there is at the moment. */
export function fieldOptions(
  field: StepFieldDescriptor,
  step: WorkflowStep,
  resources: StepResources,
): Options {
  const live = isDatabaseType(step.type)
    ? databaseOptions[field.key]
    : step.type === 'MCP_TOOL'
      ? connectorOptions[field.key]
      : undefined;
  // A fixed list in the descriptor goes before the live one. A key without a live entry falls
  // through to the fixed list, or to no options at all.
  if (live && !field.options) return live(step, resources);
  // Labels belong to values by position: options `a`, `b` with the single label `First` show as
  // `First` and `b`.
  return (field.options ?? []).map((value, index) => ({
    value,
    label: field.optionLabels?.[index] ?? value,
  }));
}

type LiveOptions = Readonly<
  Record<string, ((step: WorkflowStep, resources: StepResources) => Options) | undefined>
>;

const databaseOptions: LiveOptions = {
  connectionId: (_, resources) =>
    (resources.connections() ?? []).map(({ id, name, engine, host, filePath, readOnly }) => {
      // Only an explicit false counts as writable. An unknown setting is shown as read only.
      const access = readOnly === false ? 'writes enabled' : 'read only';
      // Empty facts drop out. An engine `sqlite` without a host, with the file `app.db`, reads
      // `SQLITE · app.db · read only`.
      const facts = [engine.toUpperCase(), host || filePath, access].filter(Boolean);
      return { value: id, label: name, hint: facts.join(' · '), hintTone: 'muted' };
    }),
  // The qualified name is what the step stores, and selectedDatabaseTable() compares with the same
  // form. Change both together.
  table: (step, resources) =>
    resources.databaseOf(stringInput(step, 'connectionId')).tables.map((table) => ({
      value: qualifiedName(table),
      label: qualifiedName(table),
      hint: counted(table.columns.length, 'column'),
      hintTone: 'muted',
    })),
};

const connectorOptions: LiveOptions = {
  connectorId: (_, resources) =>
    (resources.connectors() ?? []).map((connector) => {
      const { id, name, status, statusLabel, statusDetail, toolCount } = connector;
      // A connector that awaits an update can still be chosen, but its hint warns with the status
      // in place of the number of tools.
      const isReady = status === 'ready';
      return {
        value: id,
        label: name,
        hint: isReady ? counted(toolCount, 'tool') : `${statusLabel} — ${statusDetail}`,
        hintTone: isReady ? 'muted' : 'warn',
        disabled: !isReady && status !== 'update-available',
      };
    }),
  toolName: (step, resources) =>
    toolsOf(step, resources).map(({ name, description, permission }) => ({
      value: name,
      label: permission === 'destructive' ? `${name} · deletes data` : name,
      hint: description,
      hintTone: 'muted',
    })),
};

/** A step may name its connector by its name. */
function toolsOf(step: WorkflowStep, resources: StepResources): readonly ConnectorTool[] {
  const wanted = connectorIdOf(step);
  // Say the step names `Orders`, and the connector of that name has the id `c7`. No tool belongs
  // to an id `Orders`, so those of `c7` are given. An id that has tools goes before a name.
  const named = (resources.connectors() ?? []).find(({ name }) => name === wanted)?.id;
  const tools = resources.connectorTools();
  const ofId = tools.filter(({ connectorId }) => connectorId === wanted);
  return ofId.length > 0 ? ofId : tools.filter(({ connectorId }) => connectorId === named);
}

/**
 * The name comes from the step unless the caller passes another, which is then looked up among the
 * tools of the same connector.
 */
export const chosenTool = (
  step: WorkflowStep,
  resources: StepResources,
  name = stringInput(step, 'toolName'),
): ConnectorTool | undefined => toolsOf(step, resources).find((tool) => tool.name === name);

/** The table that a database step works on, when it is known. */
export function selectedDatabaseTable(
  step: WorkflowStep,
  resources: StepResources,
): DatabaseTable | undefined {
  if (!isDatabaseType(step.type)) return undefined;
  const { tables } = resources.databaseOf(stringInput(step, 'connectionId'));
  return tables.find((table) => qualifiedName(table) === stringInput(step, 'table'));
}

import type { DatabaseConnection } from '#shared/records/data-source';
import type { StepType } from '#shared/step-types';
import {
  databaseConnectorId,
  findDatabaseConnectorTool,
} from '#shared/steps/database/database-connector';
import { isUnset } from '#shared/steps/input-rules';
import type { WorkflowStep } from '#shared/workflow/definition';
import { plainText } from '#shared/workflow/json-value';
import { stringInput } from '#shared/workflow/step-inputs';
import { stepResultKeys } from '#shared/workflow/step-result-keys';
import { allSteps } from '#shared/workflow/step-tree';

/**
 * Older workflows have steps of their own for databases. Every connection is also a connector now,
 * and the editor turns such steps into steps that use its tools.
 */

export type KnownConnections = readonly Pick<DatabaseConnection, 'id' | 'name' | 'readOnly'>[];

/** The tool that does what a step of the type did. */
const TOOLS: Readonly<Partial<Record<StepType, string>>> = {
  DATABASE_FETCH: 'fetch-rows',
  DATABASE_INSERT: 'insert-rows',
  DATABASE_UPDATE: 'update-rows',
  DATABASE_DELETE: 'delete-rows',
  DATABASE_SQL: 'run-sql',
};

const connectionOf = (step: WorkflowStep) => stringInput(step, 'connectionId');

/** A template names its connection only when the step runs: no connector can be named before. */
const isConvertible = (step: WorkflowStep) =>
  step.type in TOOLS && !connectionOf(step).includes('{{');

/** How many steps the conversion changes, at any depth. */
export const countDatabaseSteps = (steps: readonly WorkflowStep[]): number =>
  allSteps(steps).filter(isConvertible).length;

export const convertDatabaseSteps = (
  steps: readonly WorkflowStep[],
  connections: KnownConnections,
): WorkflowStep[] => steps.map((step) => convertDatabaseStep(step, connections));

/** Everything in the step is converted too. Without a database step, it is the same step. */
function convertDatabaseStep(step: WorkflowStep, connections: KnownConnections): WorkflowStep {
  if (countDatabaseSteps([step]) === 0) return step;
  const { branches, loopBody } = step;
  const converted: WorkflowStep = {
    ...step,
    ...(branches && {
      branches: branches.map((lane) => ({
        ...lane,
        steps: convertDatabaseSteps(lane.steps, connections),
      })),
    }),
    ...(loopBody && { loopBody: convertDatabaseSteps(loopBody, connections) }),
  };
  if (!isConvertible(step)) return converted;
  return { ...converted, type: 'MCP_TOOL', inputs: connectorInputs(step, connections) };
}

function connectorInputs(
  step: WorkflowStep,
  connections: KnownConnections,
): WorkflowStep['inputs'] {
  const written = connectionOf(step);
  const named = connections.filter(({ name }) => name === written);
  // Steps find a connection by its name, too; a connector has the id alone.
  const connection =
    connections.find(({ id }) => id === written) ?? (named.length === 1 ? named[0] : undefined);
  const connectionId = connection?.id ?? written;
  const toolName = toolFor(step, connection && connection.readOnly !== false);
  const tool = findDatabaseConnectorTool(toolName);
  const given = (tool?.inputNames ?? [])
    .filter((name) => !isUnset(step.inputs[name]))
    .map((name) => [name, step.inputs[name]]);
  return {
    connectorId: connectionId && databaseConnectorId(connectionId),
    toolName,
    arguments: JSON.stringify(Object.fromEntries(given), null, 2),
    // Later steps read the results under the names that they had.
    outputKey: plainText(step.inputs['outputKey']) || (stepResultKeys(step)[0] ?? ''),
    ...(tool?.permission === 'destructive' && { confirmDestructive: 'true' }),
  };
}

function toolFor(step: WorkflowStep, isReadOnly: boolean | undefined): string {
  if (step.type !== 'DATABASE_SQL') return TOOLS[step.type] ?? '';
  if (stringInput(step, 'schemaAction') === 'create-table') return 'create-table';
  // A read-only connection has no other tool for statements. A question can be asked with it anywhere.
  const onlyReads = isReadOnly ?? /^select\b/i.test(stringInput(step, 'sql'));
  return onlyReads ? 'query-sql' : 'run-sql';
}

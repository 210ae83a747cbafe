/*
 * Turns a workflow, app, template or connector into a title and a Markdown text for a model.
 * `DESCRIBE_ITEM` picks the lookup by kind, reads the current record and hands it to the matching
 * detail function; an id that is not found gives undefined. The detail functions build their text
 * with `lines`, which leaves out empty parts. Errors from the lookups are not caught here but pass
 * to the caller.
 */
import { effectiveToolPermission } from '#shared/connectors/tool-permission';
import type { AppTemplateDefinition, AppDefinition } from '#shared/records/app';
import type { ConnectorSummary, ConnectorTool } from '#shared/records/connector';
import type { MentionKind } from '#shared/records/mention';
import { codeBlock } from '#shared/text/code-block';
import { isRecord, parseJson } from '#shared/workflow/json-value';

import { appRepo } from '../database/repos/app-repo';
import { appTemplateRepo } from '../database/repos/app-template-repo';
import { workflowRepo } from '../database/repos/workflow-repo';
import { connectorToolService } from '../integrations/tools/connector-tool-service';

/** What a model should know of an item. */
export interface ItemDescription {
  readonly title: string;
  /** Markdown */
  readonly detail: string;
}

/** Each returns nothing for an item that is gone. */
export const DESCRIBE_ITEM: Readonly<
  Record<MentionKind, (id: string) => ItemDescription | undefined>
> = {
  workflow(id) {
    const stored = workflowRepo.get(id);
    if (!stored) return undefined;
    // The name is taken from the list entry, with the id standing in when no entry matches.
    const title = workflowRepo.list().find((workflow) => workflow.id === id)?.name ?? id;
    return { title, detail: workflowDetail(id, stored.jsonContent) };
  },
  app(id) {
    const app = appRepo.get(id);
    return app ? { title: app.name, detail: appDetail(app) } : undefined;
  },
  template(id) {
    const template = appTemplateRepo.get(id);
    return template ? { title: template.name, detail: templateDetail(template) } : undefined;
  },
  connector(id) {
    const connector = connectorToolService.listConnectors().find((each) => each.id === id);
    if (!connector) return undefined;
    const detail = connectorDetail(connector, connectorToolService.listTools(id));
    return { title: connector.name, detail };
  },
};

const code = (text: string) => `\`${text}\``;

/**
 * Dropping falsy parts lets callers write `condition && text`. An app without a description or
 * workflow gets no blank lines in their place.
 */
const lines = (...all: readonly (string | false | undefined)[]) => all.filter(Boolean).join('\n');

/**
 * Anything but a string counts as missing, so the `||` fallbacks apply: a numeric
 * `workflowVersion` of 2 reads as "unversioned".
 */
const textOf = (value: unknown): string => (typeof value === 'string' ? value : '');

function workflowDetail(id: string, json: string): string {
  const definition = parseJson(json);
  // A definition such as `{` still gets a text, so the workflow is not taken for one that is gone.
  if (!isRecord(definition)) {
    return `Workflow ${code(id)} exists but its definition could not be read.`;
  }
  // Entries that are not records are removed before counting, so the number in the heading agrees
  // with the numbered lines below it.
  const steps = Array.isArray(definition['steps']) ? definition['steps'].filter(isRecord) : [];
  return lines(
    textOf(definition['description']),
    `- Id: ${code(textOf(definition['id']) || id)}`,
    `- Version: ${textOf(definition['workflowVersion']) || 'unversioned'}`,
    `- Execution: ${textOf(definition['executionMode']) || 'sequential'}`,
    `- Steps (${steps.length}):`,
    ...steps.map((step, index) => {
      // A step without a name goes by its id: `{ id: 's2', type: 'delay' }` as second step becomes
      // "2. **s2** — `delay`".
      const name = textOf(step['name']) || textOf(step['id']);
      return `${index + 1}. **${name}** — ${code(textOf(step['type']))}`;
    }),
    steps.length === 0 && '_This workflow has no steps._',
  );
}

/**
 * Each input line joins only the parts it has, so an optional field without a label ends after its
 * type, with no trailing dash.
 */
const appDetail = ({ id, description, workflowId, formFields }: AppDefinition): string =>
  lines(
    description,
    `- Id: ${code(id)}`,
    workflowId && `- Runs workflow: ${code(workflowId)}`,
    `- Form inputs (${formFields.length}):`,
    ...formFields.map(({ key, type, required, label }) =>
      [`- ${code(key)} (${type})`, required && 'required', label].filter(Boolean).join(' — '),
    ),
    formFields.length === 0 && '_This app takes no form input._',
  );

/**
 * The content comes last because the resolver cuts long details at the end; id and format then
 * survive.
 */
const templateDetail = ({ id, description, template }: AppTemplateDefinition): string =>
  lines(
    description,
    `- Id: ${code(id)}`,
    `- Format: ${template.format}`,
    '- Content:',
    codeBlock(template.content),
  );

const connectorDetail = (
  { id, source, status }: ConnectorSummary,
  tools: readonly ConnectorTool[],
): string =>
  lines(
    `- Id: ${code(id)}`,
    `- Source: ${source}`,
    `- Status: ${status}`,
    `- Operations (${tools.length}):`,
    ...tools.map(({ name, permission, description }) =>
      [`- ${code(name)} (${effectiveToolPermission(permission)})`, description]
        .filter(Boolean)
        .join(' — '),
    ),
    tools.length === 0 && '_This connector exposes no operations._',
  );

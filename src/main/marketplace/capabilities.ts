/*
 * Works out, in sentences for the user, what a marketplace package could do once it is installed.
 * It walks every nested value of the package and tries each record as a step, a widget with a data
 * source and an action, whatever its place. The sentences gather in one set, which drops repeats,
 * and come back sorted. The installer shows them before it stores anything, and an empty list lets
 * it go on without asking unless something is replaced.
 */
import type { WidgetDataSource } from '#shared/dashboards/definition';
import { STEP_TYPES, type StepType } from '#shared/step-types';
import {
  connectionIdFromConnector,
  type DatabaseConnectorTool,
  findDatabaseConnectorTool,
} from '#shared/steps/database/database-connector';
import { STEPS } from '#shared/steps/steps';
import { isRecord, plainText, recordOf } from '#shared/workflow/json-value';
import { secretNamesIn } from '#shared/workflow/secret-names';

import { isRecordEntity } from '../dashboards/sources/own-records';
import {
  findWorkspaceConnectorTool,
  WORKSPACE_CONNECTOR_ID,
  WORKSPACE_CONNECTOR_NAME,
} from '../integrations/tools/workspace-tools';
import { isYes } from '../step-kit/input-values';

/**
 * False and undefined stand for a condition that doesn't hold; `capabilitiesIn` drops them at the
 * end.
 */
type Sentences = readonly (string | false | undefined)[];

/** What a package can do to the user, wherever in it that stands. Each is said once. */
export function capabilitiesIn(value: unknown): string[] {
  const secrets = secretNamesIn(value);
  const found = new Set<unknown>([
    secrets.length > 0 &&
      `use your ${secrets.length > 1 ? 'secrets' : 'secret'} ${secrets.join(', ')}`,
  ]);
  // The loop also visits what is pushed while it runs, so it reaches all depths without recursion.
  // It ends because parsed JSON has no cycles.
  const queue = [value];
  for (const one of queue) {
    if (typeof one !== 'object' || one === null) continue;
    // What is no record says nothing itself, but its members are still queued below.
    const sentences = isRecord(one) ? [...ofStep(one), ...ofSource(one), ...ofAction(one)] : [];
    for (const sentence of sentences) found.add(sentence);
    for (const member of Object.values(one)) queue.push(member);
  }
  return [...found].filter((sentence) => typeof sentence === 'string').toSorted();
}

function ofStep({ type, inputs }: Readonly<Record<string, unknown>>): Sentences {
  // The type comes from the package, so it is matched against the known ones before it may index
  // `STEPS`.
  const stepType = STEP_TYPES.find((known) => known === type);
  if (!stepType) return [];
  return stepType === 'MCP_TOOL' ? ofTool(recordOf(inputs)) : [STEPS[stepType].capability];
}

const DATABASE_STEPS: Readonly<Record<DatabaseConnectorTool['operation'], StepType>> = {
  describe: 'DATABASE_FETCH',
  fetch: 'DATABASE_FETCH',
  query: 'DATABASE_FETCH',
  insert: 'DATABASE_INSERT',
  update: 'DATABASE_UPDATE',
  delete: 'DATABASE_DELETE',
  custom: 'DATABASE_SQL',
  'create-table': 'DATABASE_SQL',
};

/** Tools of the workspace and of databases do what steps of other types do. */
function ofTool(inputs: Readonly<Record<string, unknown>>): Sentences {
  // `serverId` counts only where `connectorId` is null or missing, not where it is empty.
  const connector = plainText(inputs['connectorId'] ?? inputs['serverId']).trim();
  const name = plainText(inputs['toolName']).trim();
  const isWorkspace = [WORKSPACE_CONNECTOR_ID, WORKSPACE_CONNECTOR_NAME].some(
    (known) => known.toLowerCase() === connector.toLowerCase(),
  );
  const tool = isWorkspace ? findWorkspaceConnectorTool(name) : undefined;
  if (tool) {
    const { runs, permission } = tool;
    if ('stepType' in runs) return [STEPS[runs.stepType].capability];
    return [`${permission} files in the workspace`];
  }
  // Both the connector and the tool name must belong to a database. Otherwise the call is
  // described as that of a common MCP tool.
  const operation =
    connectionIdFromConnector(connector) && findDatabaseConnectorTool(name)?.operation;
  if (operation) return [STEPS[DATABASE_STEPS[operation]].capability];
  return [
    STEPS.MCP_TOOL.capability,
    isYes(inputs['confirmDestructive']) && 'delete data through your connectors and MCP servers',
  ];
}

const OWN_DATABASE = "read Orvane's own database, with your conversations and settings";
const FILES = 'read files of this computer';

/** What a widget reads, and who gets to know what the user chooses in the dashboard. */
function ofSource({ dataSource }: Readonly<Record<string, unknown>>): Sentences {
  if (!isRecord(dataSource)) return [];
  const source: Partial<WidgetDataSource> = dataSource;
  // A missing or empty source type is read as internal.
  switch (source.sourceType || 'internal') {
    case 'mcp':
      return ['call tools of your MCP servers'];
    case 'api':
      return ['call your connectors'];
    case 'sql': {
      // A connection goes before a path: with both set, only the connection is described.
      if (source.connectionId) return [STEPS.DATABASE_FETCH.capability];
      const path = plainText(source.databasePath).trim();
      return [path && path !== 'internal' ? FILES : OWN_DATABASE];
    }
    case 'json': {
      const { requestUrl, filePath } = source;
      // A source with both a file and an address gets both sentences.
      return [Boolean(filePath) && FILES, Boolean(requestUrl) && toHost(requestUrl)];
    }
    case 'internal':
      return [!isRecordEntity(plainText(source.connectorId) || 'tasks') && OWN_DATABASE];
    default:
      return [];
  }
}

function ofAction({ targetType, url }: Readonly<Record<string, unknown>>): Sentences {
  if (targetType === 'run_workflow') return ['start workflows'];
  // Only an address with a placeholder can carry a choice of the user, so a fixed one says
  // nothing.
  return [targetType === 'open_url' && plainText(url).includes('{{') && toHost(url)];
}

function toHost(address: unknown): string {
  // The host ends at a slash, query, fragment, brace or space. One that begins with a placeholder
  // leaves nothing to match, which gives "any address".
  const [, host = 'any address'] = /^\s*https?:\/\/([^/?#{}\s]+)/i.exec(plainText(address)) ?? [];
  return `send what you choose to ${host}`;
}

import type { Connection } from './connection';
import { appDefinitions, appFormDefinitions, appTemplateDefinitions } from './schema/apps';
import { assistantMessages, assistantSessions } from './schema/assistant';
import { apiIntegrations, mcpServers } from './schema/integrations';
import { knowledgeDocuments } from './schema/knowledge';
import { projects, projectSpecs } from './schema/projects';
import { providers } from './schema/providers';
import { tasks, taskSteps } from './schema/tasks';
import { emailTriggers, schedules, webhookTriggers } from './schema/triggers';
import type { Field, Table } from './table';

interface AddedColumn {
  table: Table;
  field: Field;
  /** Every file gets the column from here, because the CREATE statement lacks it. */
  onlyHere: boolean;
}

/** Columns that a file may lack, in the order in which they are added. A new column goes last. */
export const ADDED_COLUMNS: readonly AddedColumn[] = [
  alsoCreated(appTemplateDefinitions, 'presentationJson'),
  alsoCreated(schedules, 'prompt', 'repositoryUrl', 'providerId', 'model', 'attachmentsJson'),
  onlyAdded(schedules, 'workspaceRoot', 'approvalMode'),
  alsoCreated(tasks, 'providerId', 'model', 'inputJson', 'retryCount', 'executionState'),
  alsoCreated(tasks, 'workspaceRoot', 'reply', 'source', 'workflowSnapshot'),
  alsoCreated(taskSteps, 'stepInputs', 'stepOutputs', 'stateSnapshot'),
  alsoCreated(webhookTriggers, 'credentialsEnc'),
  onlyAdded(webhookTriggers, 'payloadPaths'),
  alsoCreated(mcpServers, 'endpointUrl', 'oauthClientId', 'oauthScopes', 'allowedTools'),
  alsoCreated(mcpServers, 'allowedEnvironments', 'durableTasksEnabled'),
  alsoCreated(providers, 'apiKeyHeader', 'apiKeyPrefix', 'apiProtocol', 'chatPath', 'modelsPath'),
  alsoCreated(providers, 'extraHeaders', 'allowInsecureTls', 'models', 'requestsPerMinute'),
  alsoCreated(providers, 'tokensPerMinute', 'rateLimitMaxWaitMinutes'),
  onlyAdded(providers, 'purposes', 'declaredEmbeddingModel', 'modelClassifications'),
  alsoCreated(appDefinitions, 'formId', 'templateId', 'previewMode', 'previewFormat'),
  onlyAdded(appDefinitions, 'category'),
  alsoCreated(appFormDefinitions, 'layoutJson'),
  alsoCreated(emailTriggers, 'dateFrom', 'dateTo', 'referenceFilesJson'),
  alsoCreated(taskSteps, 'attempt'),
  alsoCreated(apiIntegrations, 'headersJson'),
  onlyAdded(apiIntegrations, 'allowInsecureTls'),
  alsoCreated(tasks, 'projectId', 'projectOrder'),
  alsoCreated(projects, 'defaultWorkflowId', 'agentProviderId', 'agentModel'),
  alsoCreated(projectSpecs, 'kind', 'assuranceStatus', 'completionContractJson'),
  alsoCreated(projectSpecs, 'assuranceResultJson', 'builtAt', 'staleReason'),
  onlyAdded(projectSpecs, 'builtHash'),
  onlyAdded(projects, 'statusReason', 'statusDetail', 'verificationJson'),
  alsoCreated(knowledgeDocuments, 'sourceKey', 'sourceFingerprint'),
  onlyAdded(knowledgeDocuments, 'indexStatus', 'contentVersion', 'indexedContentVersion'),
  onlyAdded(knowledgeDocuments, 'indexVersion', 'activeIndexVersion', 'indexedAt'),
  onlyAdded(knowledgeDocuments, 'indexAttemptedAt', 'indexError', 'indexEmbeddingModel'),
  onlyAdded(knowledgeDocuments, 'indexEmbeddingProviderId', 'embeddingProviderId'),
  onlyAdded(knowledgeDocuments, 'embeddingModel'),
  onlyAdded(providers, 'customRequestTemplate', 'customResponseTextPath'),
  onlyAdded(providers, 'customPromptTokensPath', 'customCompletionTokensPath'),
  onlyAdded(knowledgeDocuments, 'enhanceWithAi', 'verbatimPassageLimit'),
  alsoCreated(assistantMessages, 'sessionId'),
  alsoCreated(assistantSessions, 'knowledgeDocumentId', 'contextKind', 'contextId'),
  alsoCreated(assistantMessages, 'taskId'),
].flat();

/** Adds every listed column that the file lacks. */
export function applyColumnMigrations(db: Connection): void {
  const present = presentColumns(db);
  for (const { table, field } of ADDED_COLUMNS) {
    if (present.has(`${table.name}.${field.column}`)) continue;
    db.exec(`ALTER TABLE ${table.name} ADD COLUMN ${field.column} ${field.definition}`);
  }
  db.exec('CREATE INDEX IF NOT EXISTS idx_tasks_project ON tasks (project_id)');
}

/** The columns of all tables, as "table.column", in one reading: most opens find nothing to add. */
function presentColumns(db: Connection): Set<unknown> {
  const rows = db
    .prepare(
      `SELECT tables.name || '.' || columns.name AS place
       FROM sqlite_schema AS tables JOIN pragma_table_info(tables.name) AS columns
       WHERE tables.type = 'table'`,
    )
    .all();
  return new Set(rows.map((row) => row['place']));
}

type Property<T extends Table> = Extract<keyof T['columns'], string>;

function alsoCreated<T extends Table>(table: T, ...properties: Property<T>[]): AddedColumn[] {
  return added(table, properties, false);
}

function onlyAdded<T extends Table>(table: T, ...properties: Property<T>[]): AddedColumn[] {
  return added(table, properties, true);
}

function added(table: Table, properties: string[], onlyHere: boolean): AddedColumn[] {
  return properties.flatMap((property) =>
    table.fields
      .filter((field) => field.property === property)
      .map((field) => ({ table, field, onlyHere })),
  );
}

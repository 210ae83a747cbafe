import type { WorkflowVersionAction } from '#shared/records/workflow';

import { flag, storedTable, text } from '../table';

export const workflowDefinitions = storedTable('workflow_definitions', 'workflows', {
  id: text('PRIMARY KEY'),
  name: text('NOT NULL'),
  version: text('NOT NULL'),
  enabled: flag('NOT NULL DEFAULT 1'),
  jsonContent: text('NOT NULL'),
  createdAt: text('NOT NULL DEFAULT (CURRENT_TIMESTAMP)'),
  updatedAt: text('NOT NULL DEFAULT (CURRENT_TIMESTAMP)'),
});

/** One snapshot per save. Several may share a version text; the newest of them is current. */
export const workflowVersions = storedTable('workflow_versions', 'workflows', {
  id: text('PRIMARY KEY'),
  workflowId: text('NOT NULL'),
  name: text('NOT NULL'),
  version: text('NOT NULL'),
  action: text('NOT NULL').of<WorkflowVersionAction>(),
  jsonContent: text('NOT NULL'),
  createdAt: text('NOT NULL'),
}).withIndexes({
  idx_workflow_versions_workflow: '(workflow_id, created_at)',
});

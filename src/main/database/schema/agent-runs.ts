import type { AgentFailureCategory, AgentRun } from '#shared/records/agent-run';

import { integer, storedTable, text } from '../table';

export const agentRuns = storedTable('agent_runs', 'tasks', {
  id: text('PRIMARY KEY'),
  scopeType: text('NOT NULL').of<AgentRun['scopeType']>(),
  scopeId: text('NOT NULL'),
  projectId: text(),
  status: text('NOT NULL').of<AgentRun['status']>(),
  provider: text(),
  model: text(),
  protocol: text(),
  startedAt: text('NOT NULL'),
  endedAt: text(),
  durationMs: integer('NOT NULL DEFAULT 0'),
  inputTokens: integer('NOT NULL DEFAULT 0'),
  outputTokens: integer('NOT NULL DEFAULT 0'),
  failureCategory: text().of<AgentFailureCategory>(),
  failureMessage: text(),
  metadataJson: text("NOT NULL DEFAULT '{}'"),
}).withIndexes({
  idx_agent_runs_project_started: '(project_id, started_at DESC)',
  idx_agent_runs_scope_started: '(scope_type, scope_id, started_at DESC)',
});

export const agentTraceEvents = storedTable('agent_trace_events', 'tasks', {
  id: text('PRIMARY KEY'),
  runId: text('NOT NULL REFERENCES agent_runs(id) ON DELETE CASCADE'),
  parentId: text(),
  specId: text(),
  category: text('NOT NULL'),
  name: text('NOT NULL'),
  status: text('NOT NULL'),
  startedAt: text('NOT NULL'),
  durationMs: integer('NOT NULL DEFAULT 0'),
  inputTokens: integer('NOT NULL DEFAULT 0'),
  outputTokens: integer('NOT NULL DEFAULT 0'),
  attributesJson: text("NOT NULL DEFAULT '{}'"),
}).withIndexes({
  idx_agent_trace_events_run_started: '(run_id, started_at)',
  idx_agent_trace_events_spec: '(spec_id, started_at)',
});

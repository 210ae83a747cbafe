/** Created after the column migrations, because some cover columns that only those add. */
export const INDEX_DDL = `
CREATE INDEX IF NOT EXISTS idx_knowledge_chunks_doc ON knowledge_chunks (document_id);
CREATE INDEX IF NOT EXISTS idx_knowledge_chunks_doc_ord ON knowledge_chunks (document_id, ordinal);
CREATE UNIQUE INDEX IF NOT EXISTS idx_knowledge_documents_source_key
  ON knowledge_documents (source_key) WHERE source_key IS NOT NULL;
CREATE INDEX IF NOT EXISTS idx_task_steps_task_order ON task_steps (task_id, step_order);
CREATE INDEX IF NOT EXISTS idx_assistant_messages_created ON assistant_messages (created_at);
CREATE INDEX IF NOT EXISTS idx_assistant_messages_session
  ON assistant_messages (session_id, created_at);
CREATE INDEX IF NOT EXISTS idx_assistant_sessions_pinned_updated
  ON assistant_sessions (is_pinned, updated_at DESC);
CREATE INDEX IF NOT EXISTS idx_tasks_status ON tasks (status);
CREATE INDEX IF NOT EXISTS idx_tasks_created_at ON tasks (created_at DESC);
CREATE INDEX IF NOT EXISTS idx_tasks_status_created_at ON tasks (status, created_at DESC);
CREATE INDEX IF NOT EXISTS idx_tasks_workflow ON tasks (workflow_id);
CREATE INDEX IF NOT EXISTS idx_tasks_source ON tasks (source, created_at DESC);
CREATE INDEX IF NOT EXISTS idx_task_steps_task ON task_steps (task_id);
CREATE INDEX IF NOT EXISTS idx_task_attachments_task ON task_attachments (task_id);
CREATE INDEX IF NOT EXISTS idx_audit_timestamp ON audit_events (timestamp);
CREATE INDEX IF NOT EXISTS idx_schedules_enabled ON schedules (enabled);
CREATE INDEX IF NOT EXISTS idx_workflow_versions_workflow
  ON workflow_versions (workflow_id, created_at);
CREATE INDEX IF NOT EXISTS idx_app_definitions_workflow ON app_definitions (workflow_id);
CREATE INDEX IF NOT EXISTS idx_metrics_metric ON metrics (metric);
CREATE INDEX IF NOT EXISTS idx_file_changes_task ON file_changes (task_id);
CREATE INDEX IF NOT EXISTS idx_repair_history_task ON repair_history (task_id);
CREATE INDEX IF NOT EXISTS idx_vibe_messages_task ON task_vibe_messages (task_id);
CREATE INDEX IF NOT EXISTS idx_vibe_memories_project ON vibe_memories (project_key, updated_at);
CREATE INDEX IF NOT EXISTS idx_vibe_memories_task ON vibe_memories (task_id);
CREATE INDEX IF NOT EXISTS idx_metrics_task ON metrics (task_id);
CREATE INDEX IF NOT EXISTS idx_metrics_metric_ts ON metrics (metric, timestamp);
CREATE INDEX IF NOT EXISTS idx_audit_action ON audit_events (action);
CREATE INDEX IF NOT EXISTS idx_api_integrations_category ON api_integrations (category);
CREATE INDEX IF NOT EXISTS idx_api_integrations_enabled ON api_integrations (enabled);
CREATE INDEX IF NOT EXISTS idx_projects_parent ON projects (parent_project_id);
CREATE INDEX IF NOT EXISTS idx_projects_status ON projects (status);
CREATE INDEX IF NOT EXISTS idx_project_specs_project ON project_specs (project_id, spec_order);
CREATE INDEX IF NOT EXISTS idx_project_scheduler_items_ready
  ON project_scheduler_items (project_id, status, sequence);
CREATE INDEX IF NOT EXISTS idx_project_scheduler_items_available
  ON project_scheduler_items (project_id, available_at);
CREATE INDEX IF NOT EXISTS idx_spec_checkpoints_spec_updated
  ON project_spec_checkpoints (spec_id, updated_at DESC);
CREATE INDEX IF NOT EXISTS idx_project_quality_evidence_project
  ON project_quality_gate_evidence (project_id, created_at DESC);
CREATE INDEX IF NOT EXISTS idx_project_quality_evidence_spec
  ON project_quality_gate_evidence (spec_id, created_at DESC);
CREATE UNIQUE INDEX IF NOT EXISTS idx_spec_checkpoints_attempt_sequence
  ON project_spec_checkpoints (attempt_id, sequence);
CREATE INDEX IF NOT EXISTS idx_agent_runs_project_started
  ON agent_runs (project_id, started_at DESC);
CREATE INDEX IF NOT EXISTS idx_agent_runs_scope_started
  ON agent_runs (scope_type, scope_id, started_at DESC);
CREATE INDEX IF NOT EXISTS idx_agent_trace_events_run_started
  ON agent_trace_events (run_id, started_at);
CREATE INDEX IF NOT EXISTS idx_agent_trace_events_spec ON agent_trace_events (spec_id, started_at);
CREATE INDEX IF NOT EXISTS idx_mcp_tasks_status_updated ON mcp_durable_tasks (status, updated_at);
CREATE INDEX IF NOT EXISTS idx_mcp_tasks_server_remote
  ON mcp_durable_tasks (server_id, remote_task_id);
CREATE INDEX IF NOT EXISTS idx_mcp_elicitations_status_created
  ON mcp_elicitations (status, created_at);
CREATE INDEX IF NOT EXISTS idx_dashboards_category ON dashboards (category);
CREATE INDEX IF NOT EXISTS idx_dashboards_updated_at ON dashboards (updated_at DESC);
CREATE INDEX IF NOT EXISTS idx_dashboards_enabled ON dashboards (enabled);
`;

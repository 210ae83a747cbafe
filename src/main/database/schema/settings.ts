import { real, storedTable, text } from '../table';

export const settings = storedTable('settings', 'nothing', {
  id: text('PRIMARY KEY'),
  key: text('NOT NULL UNIQUE'),
  value: text('NOT NULL'),
});

/** Named secrets for workflow templates; a workflow's own carry its id in the key. */
export const secrets = storedTable('secrets', 'secrets', {
  key: text('PRIMARY KEY'),
  valueEnc: text('NOT NULL'),
  createdAt: text('NOT NULL'),
  updatedAt: text('NOT NULL'),
});

export const auditEvents = storedTable('audit_events', 'analytics', {
  id: text('PRIMARY KEY'),
  timestamp: text('NOT NULL'),
  actor: text('NOT NULL'),
  action: text('NOT NULL'),
  oldValue: text(),
  newValue: text(),
  source: text(),
}).withIndexes({
  idx_audit_timestamp: '(timestamp)',
  idx_audit_action: '(action)',
});

export const metrics = storedTable('metrics', 'analytics', {
  id: text('PRIMARY KEY'),
  /** Also holds the id of a project's spec; samples of providers have none. */
  taskId: text(),
  metric: text('NOT NULL'),
  value: real('NOT NULL'),
  timestamp: text('NOT NULL'),
}).withIndexes({
  idx_metrics_metric: '(metric)',
  idx_metrics_task: '(task_id)',
  idx_metrics_metric_ts: '(metric, timestamp)',
});

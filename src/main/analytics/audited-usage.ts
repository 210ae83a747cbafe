import type { AuditEvent } from '#shared/audit-event';
import type { AnalyticsEvent, AnalyticsEventType } from '#shared/records/analytics';

type Usage = readonly [event: AnalyticsEventType, feature: string];

/** What counts as use, by the action that the audit log records. Nothing else of a record is kept. */
const USAGE: Readonly<Partial<Record<string, Usage>>> = {
  'Workflow Created': ['workflow_created', 'workflow'],
  'Workflow Duplicated': ['workflow_created', 'workflow'],
  'Workflow Generated': ['workflow_created', 'workflow'],
  'Task Started': ['workflow_run_started', 'workflow'],
  'Task Executed': ['workflow_run_completed', 'workflow'],
  'Task Vibe Agentic Run': ['assistant_prompt_sent', 'assistant'],
  'Knowledge Added': ['knowledge_indexed', 'knowledge'],
  'RAG Knowledge Ingest': ['knowledge_indexed', 'knowledge'],
  'Backup Created': ['backup_created', 'backup'],
  'Backup Restored': ['backup_restored', 'backup'],
};

export function usageOf({ action, timestamp }: AuditEvent): AnalyticsEvent | undefined {
  const [event, feature] = USAGE[action] ?? [];
  return event && { event, timestamp, ...(feature && { feature }) };
}

import type { WorkflowUsage, WorkflowUsageItem } from '#shared/records/workflow';

import { appRepo } from '../database/repos/app-repo';
import { emailTriggerRepo } from '../database/repos/email-trigger-repo';
import { scheduleRepo } from '../database/repos/schedule-repo';
import { webhookTriggerRepo } from '../database/repos/webhook-trigger-repo';
import { workflowRepo } from '../database/repos/workflow-repo';
import { parseWorkflow } from '../records/stored-workflow';
import { usageLabel } from '../records/usage-label';
import { subWorkflowCalls } from '../records/workflow-references';

interface Source {
  readonly id: string;
  readonly name: string;
  readonly enabled: boolean;
  readonly workflowId: string;
}

export function workflowUsage(workflowId: string): WorkflowUsage {
  const using = <Record extends Source>(
    records: readonly Record[],
    kind: WorkflowUsageItem['kind'],
    detail: (record: Record) => string,
  ): WorkflowUsageItem[] =>
    records
      .filter((record) => record.workflowId === workflowId)
      .map((record) => ({
        id: record.id,
        name: record.name,
        kind,
        detail: detail(record),
        enabled: record.enabled,
      }));

  const usage = {
    apps: using(appRepo.list(), 'app', () => 'Linked App'),
    schedules: using(scheduleRepo.list(), 'schedule', (schedule) => schedule.cronExpression),
    webhooks: using(webhookTriggerRepo.list(), 'webhook', (trigger) => trigger.provider),
    emailTriggers: using(emailTriggerRepo.list(), 'email', (trigger) => trigger.username),
    workflows: callingWorkflows(workflowId),
  };
  const total = Object.values(usage).reduce((sum, items) => sum + items.length, 0);
  return { workflowId, ...usage, total };
}

function callingWorkflows(workflowId: string): WorkflowUsageItem[] {
  // Checking a definition is slow, and few of them mention the workflow at all.
  return workflowRepo
    .listHolding(JSON.stringify(workflowId).slice(1, -1))
    .filter(({ id, jsonContent }) => id !== workflowId && calls(jsonContent, workflowId))
    .map(({ id, name, version, enabled }) => ({
      id,
      name,
      kind: 'workflow',
      detail: `Reusable call pinned by v${version}`,
      enabled,
    }));
}

function calls(json: string, workflowId: string): boolean {
  try {
    return subWorkflowCalls(parseWorkflow(json)).some(({ targetId }) => targetId === workflowId);
  } catch {
    // A definition that breaks the rules cannot run, so it calls nobody.
    return false;
  }
}

/** What keeps a workflow from being deleted, such as "1 app (Invoice Portal)". */
export function workflowReferenceBlockers(workflowId: string): string[] {
  const { apps, schedules, webhooks, emailTriggers, workflows } = workflowUsage(workflowId);
  const groups: [items: readonly WorkflowUsageItem[], noun: string][] = [
    [apps, 'app'],
    [schedules, 'schedule'],
    [webhooks, 'webhook'],
    [emailTriggers, 'email trigger'],
    [workflows, 'calling workflow'],
  ];
  return groups
    .filter(([items]) => items.length > 0)
    .map(([items, noun]) => usageLabel(items, noun));
}

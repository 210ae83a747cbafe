import type { TaskStatus } from '#shared/task-status';

/** What lists show of a workflow. */
export interface WorkflowSummary {
  readonly id: string;
  readonly name: string;
  readonly version: string;
  readonly category: string;
  readonly enabled: boolean;
  /** Steps inside branches and loops do not count. */
  readonly stepCount: number;
  /** Whether it cannot run without an AI agent. */
  readonly requiresAi: boolean;
  readonly createdAt: string;
  readonly updatedAt: string;
}

/** A saved state of a workflow, without its definition. */
export interface WorkflowVersion {
  readonly id: string;
  readonly workflowId: string;
  readonly name: string;
  /** Several states may share one. */
  readonly version: string;
  readonly action: WorkflowVersionAction;
  readonly stepCount: number;
  readonly createdAt: string;
}

export type WorkflowVersionAction = 'created' | 'updated' | 'restored' | 'reset';

/** Something that runs a workflow. */
export interface WorkflowUsageItem {
  readonly id: string;
  readonly name: string;
  readonly kind: 'app' | 'schedule' | 'webhook' | 'email' | 'workflow';
  readonly detail: string;
  readonly enabled: boolean;
}

/** Everything that runs a workflow, and would stop working without it. */
export interface WorkflowUsage {
  readonly workflowId: string;
  readonly apps: readonly WorkflowUsageItem[];
  readonly schedules: readonly WorkflowUsageItem[];
  readonly webhooks: readonly WorkflowUsageItem[];
  readonly emailTriggers: readonly WorkflowUsageItem[];
  readonly workflows: readonly WorkflowUsageItem[];
  readonly total: number;
}

export interface WorkflowRunStats {
  readonly workflowId: string;
  readonly runCount: number;
  readonly lastRunAt: string;
  readonly lastStatus: TaskStatus;
}

/*
 * Describes a workflow's timed runs as plain read-only data; the types are erased on compiling, so
 * nothing here checks a value at run time.
 */
import type { AgentPolicy } from '#shared/agent/policy';
import type { Attachment } from '#shared/records/attachment';
import type { ScheduleType } from '#shared/schedule-types';

/** A workflow that runs at set times. */
export interface Schedule {
  readonly id: string;
  readonly name: string;
  readonly workflowId: string;
  readonly scheduleType: ScheduleType;
  /**
   * Required whatever `scheduleType` is, and any string compiles, even a malformed expression.
   */
  readonly cronExpression: string;
  readonly timezone: string;
  readonly enabled: boolean;
  readonly prompt: string | null;
  readonly repositoryUrl: string | null;
  readonly providerId: string | null;
  readonly model: string | null;
  readonly attachments: readonly Attachment[];
  /** Null leaves it to the policy of each agent. */
  readonly approvalMode: AgentPolicy['approvalMode'] | null;
  /**
   * The type allows null even while `enabled` is true, so check before parsing it as a time.
   */
  readonly nextExecution: string | null;
  readonly lastExecution: string | null;
  readonly createdAt: string;
  readonly updatedAt: string;
  readonly workspaceRoot: string | null;
}

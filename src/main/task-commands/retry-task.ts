import type { RecoveryPlan, Task, TaskRetryMode } from '#shared/records/task';

import { recordAudit } from '../audit/audit';
import { safeParse } from '../database/client';
import { taskRepo } from '../database/repos/task-repo';
import { taskStepRepo } from '../database/repos/task-step-repo';
import { workflowRepo } from '../database/repos/workflow-repo';
import { parseExecutionState } from '../engine/run/execution-checkpoint';
import { taskQueue } from '../engine/task-queue';
import { assertNotLive, assertRunsWorkflows } from '../engine/live-task';
import { NOT_RUN_YET } from './submit-task';
import { assertCanRun, freezeWorkflow } from './workflow-to-run';

export function recoveryPlan(taskId: string): RecoveryPlan | null {
  const task = taskRepo.get(taskId);
  return task && planRecovery(task);
}

function planRecovery(task: Task): RecoveryPlan {
  const { id, status, executionState, workflowSnapshot, workflowId } = task;
  const steps = taskStepRepo.listByTask(id);
  const latestAttempt = Math.max(0, ...steps.map(({ attempt }) => attempt));
  const attempt = resumeAttempt(executionState, latestAttempt) ?? latestAttempt;
  const resumed = steps.filter((step) => step.attempt === attempt);
  const latest = workflowRepo.get(workflowId);
  const hasOriginalSnapshot = Boolean(workflowSnapshot);
  const canResume =
    Boolean(executionState) && hasOriginalSnapshot && (status === 'FAILED' || status === 'BLOCKED');
  return {
    taskId: id,
    canResume,
    hasOriginalSnapshot,
    completedStepCount: resumed.filter((step) => step.status === 'SUCCEEDED').length,
    failedStepName: resumed.find((step) => step.status === 'FAILED')?.stepName ?? null,
    originalWorkflowVersion: versionIn(workflowSnapshot),
    latestWorkflowVersion: versionIn(latest?.jsonContent),
    latestWorkflowAvailable: latest !== null,
    recommendedMode: canResume
      ? 'resume'
      : hasOriginalSnapshot
        ? 'restart-original'
        : 'restart-latest',
  };
}

/** The attempt that the checkpoint goes on from, when that is not the latest. */
function resumeAttempt(executionState: string | null, latest: number): number | undefined {
  const attempt = parseExecutionState(executionState)?.resumeAttempt;
  return attempt !== undefined && attempt <= latest ? attempt : undefined;
}

function versionIn(json: string | null | undefined): string | null {
  const workflow = safeParse<{ workflowVersion?: unknown } | null>(json ?? null, null);
  const version = workflow?.workflowVersion;
  return typeof version === 'string' ? version : null;
}

/** Runs a task again as it was submitted. Without a mode, in the one that its recovery plan recommends. */
export function retryTask(id: string, wantedMode?: TaskRetryMode): Task | null {
  const task = taskRepo.get(id);
  if (!task) return null;
  assertRunsWorkflows(task, 'retry');
  assertNotLive(task);
  const plan = planRecovery(task);
  const mode = wantedMode ?? plan.recommendedMode;
  const start = START[mode](task, plan);
  assertCanRun(start.workflowSnapshot);
  taskRepo.update(id, { ...NOT_RUN_YET, ...start, retryCount: task.retryCount + 1 });
  const resumedSteps = mode === 'resume' ? plan.completedStepCount : 0;
  recordAudit({ action: 'Task Retried', newValue: { id, mode, resumedSteps } });
  taskQueue.enqueue(id);
  return taskRepo.get(id);
}

type Start = Pick<Task, 'executionState'> & { readonly workflowSnapshot: string };

/** With which workflow, and from where, each mode begins. */
const START: Readonly<Record<TaskRetryMode, (task: Task, plan: RecoveryPlan) => Start>> = {
  resume({ workflowSnapshot, executionState }, { canResume }) {
    if (!canResume || !workflowSnapshot) {
      throw new Error(
        'This task has no consistent incomplete execution state to resume. Restart it instead.',
      );
    }
    return { workflowSnapshot, executionState };
  },
  'restart-original'({ workflowSnapshot }) {
    if (!workflowSnapshot) {
      throw new Error(
        'The original workflow snapshot is unavailable. Restart with the latest workflow instead.',
      );
    }
    return { workflowSnapshot, executionState: null };
  },
  'restart-latest': ({ workflowId }) => ({
    workflowSnapshot: freezeWorkflow(workflowId).workflowSnapshot,
    executionState: null,
  }),
};

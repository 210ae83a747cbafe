import { IPC_EVENTS } from '#shared/channels';
import type { HumanWorkItemView, HumanWorkPriority } from '#shared/records/human-work';
import type { ApprovalReason, PendingWorkflowApproval } from '#shared/records/task';

import { eventBus } from '../core/event-bus';
import { ScopeTurns } from '../core/scope-turns';
import { type HumanWorkPatch, humanWorkService } from './human-work-service';
import { RunPace } from './run-pace';

const DEFAULT_TIMEOUT_MS = 5 * 60_000;
/** More than timers can take would ring at once. */
const LONGEST_TIMER_MS = 2 ** 31 - 1;

export interface ApprovalOutcome {
  readonly approved: boolean;
  readonly reason: ApprovalReason;
  /** What the reviewer wrote. */
  readonly note?: string;
}

export interface ApprovalOptions {
  readonly title?: string;
  readonly assignee?: string;
  readonly priority?: HumanWorkPriority;
  /** How long after the gate opens its work item escalates. */
  readonly escalationMs?: number;
}

interface Gate extends PendingWorkflowApproval {
  expiresAt: number;
  /** Begins to wait for the time at which it expires. */
  wait(): void;
  settle(outcome: ApprovalOutcome): void;
}

const CANCELLED: ApprovalOutcome = { approved: false, reason: 'cancelled' };

const STATUS = {
  user: 'approved',
  rejected: 'rejected',
  timeout: 'expired',
  cancelled: 'cancelled',
} as const;

/** The open gates by task, in the order in which they opened. Each task has one at most. */
const gates = new Map<string, Gate>();
const turns = new ScopeTurns();

/**
 * Holds a task until somebody approves or rejects, nobody does in time, or the run ends. Another
 * request of the same task waits until this one is answered; its time counts from then on.
 */
export async function requestWorkflowApproval(
  taskId: string,
  message: string,
  signal: AbortSignal,
  timeoutMs = DEFAULT_TIMEOUT_MS,
  options: ApprovalOptions = {},
): Promise<ApprovalOutcome> {
  if (signal.aborted) return CANCELLED;
  return RunPace.of(taskId).ask(async () => {
    if (!(await turns.wait(taskId, signal))) return CANCELLED;
    try {
      return await openGate(taskId, message, signal, timeoutMs, options);
    } finally {
      turns.release(taskId);
    }
  });
}

function openGate(
  taskId: string,
  message: string,
  signal: AbortSignal,
  timeoutMs: number,
  { title = 'Workflow approval', escalationMs = 0, ...options }: ApprovalOptions,
): Promise<ApprovalOutcome> {
  const now = Date.now();
  // An approval that ends before it could escalate does not.
  const escalates = escalationMs > 0 && escalationMs < timeoutMs;
  const { id: workItemId, dueAt } = humanWorkService.ensureApproval({
    ...options,
    taskId,
    title,
    description: message,
    dueAt: new Date(now + timeoutMs).toISOString(),
    escalationAt: escalates ? new Date(now + escalationMs).toISOString() : null,
  });

  return new Promise((resolve) => {
    let timer: NodeJS.Timeout | undefined;
    const gate: Gate = {
      taskId,
      workItemId,
      message,
      expiresAt: Date.parse(dueAt),
      wait() {
        clearTimeout(timer);
        const left = Math.min(gate.expiresAt - Date.now(), LONGEST_TIMER_MS);
        timer = setTimeout(() => {
          if (gate.expiresAt > Date.now()) gate.wait();
          else gate.settle({ approved: false, reason: 'timeout' });
        }, left);
      },
      settle(outcome) {
        if (gates.get(taskId) !== gate) return;
        gates.delete(taskId);
        clearTimeout(timer);
        signal.removeEventListener('abort', cancel);
        const { reason, note } = outcome;
        humanWorkService.resolveTask(taskId, STATUS[reason], note);
        eventBus.publish(IPC_EVENTS.workflowApprovalResolved, { taskId, reason });
        resolve(outcome);
      },
    };
    const cancel = () => gate.settle(CANCELLED);
    signal.addEventListener('abort', cancel, { once: true });
    gates.set(taskId, gate);
    gate.wait();
    eventBus.publish(IPC_EVENTS.workflowApprovalRequest, toPending(gate));
  });
}

/**
 * Answers the gate that somebody saw. False when it is no longer open, also when another one of the
 * same task is by now.
 */
export function resolveWorkflowApprovalGate(
  { taskId, workItemId }: Pick<PendingWorkflowApproval, 'taskId' | 'workItemId'>,
  approved: boolean,
  note?: string,
): boolean {
  const gate = gates.get(taskId);
  if (gate?.workItemId !== workItemId) return false;
  gate.settle({ approved, reason: approved ? 'user' : 'rejected', note });
  return true;
}

/** Changes a work item. Its approval waits until the new due date. */
export function updateWorkItem(id: string, patch: HumanWorkPatch): HumanWorkItemView {
  const item = humanWorkService.update(id, patch);
  const gate = gates.get(item.taskId);
  if (gate?.workItemId === id) {
    gate.expiresAt = Date.parse(item.dueAt);
    gate.wait();
  }
  return item;
}

export const isWaitingForApproval = (taskId: string): boolean => gates.has(taskId);

/** The open gates. Work items that no gate waits for any more end here. */
export function listPendingWorkflowApprovals(): PendingWorkflowApproval[] {
  humanWorkService.reconcileActiveTasks([...gates.keys()]);
  return [...gates.values()].map(toPending);
}

function toPending({ taskId, workItemId, message, expiresAt }: Gate): PendingWorkflowApproval {
  return { taskId, workItemId, message, expiresAt };
}

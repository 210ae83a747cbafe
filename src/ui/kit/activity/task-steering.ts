import { Service, inject } from '@angular/core';

import type { PendingWorkflowApproval, Task } from '#shared/records/task';

import { failureText } from '../../services/failure-text';
import { TaskStore } from '../../services/task-store';
import { ToastService } from '../../services/toast';
import { ConfirmService } from '../confirm/confirm';
import { ignoreSecondClick } from '../dialog/second-clicks';

/**
 * Holds and ends runs, and answers what they wait for. When that fails, the user is told; nothing
 * else has to be handled.
 */
@Service()
export class TaskSteering {
  private readonly tasks = inject(TaskStore);
  private readonly toasts = inject(ToastService);
  private readonly confirmations = inject(ConfirmService);

  pause = (id: string) => this.tell('Task Not Paused', this.tasks.pause(id));
  resume = (id: string) => this.tell('Task Not Resumed', this.tasks.resume(id));
  cancel = (id: string) => this.tell('Task Not Cancelled', this.tasks.cancel(id));

  /** Ends a run in the middle of its work, if the user is sure. */
  async forceStop({ id, name }: Pick<Task, 'id' | 'name'>): Promise<void> {
    const isSure = await this.confirmations.confirm({
      title: 'Force stop task?',
      message: `"${name}" will be stopped immediately and active worker calls will be terminated. Use this when graceful cancel is not responding.`,
      confirmText: 'Force stop',
      danger: true,
    });
    if (isSure) await this.tell('Task Not Stopped', this.tasks.forceStop(id));
  }

  private readonly ending = new Set<string>();

  /** Whether the user ends what the task made. It needs no last word then. */
  isEnding = (id: string) => this.ending.has(id);

  /** Starts what a task made, or opens it where it runs. Why it can't is said in its place. */
  async tryOut(id: string): Promise<void> {
    this.ending.delete(id);
    try {
      await this.tasks.run(id);
    } catch (error) {
      this.tasks.setRunError(id, failureText(error, 'It could not be started. Try again.'));
    }
  }

  async endTrial(id: string): Promise<void> {
    this.ending.add(id);
    await this.tell('Not Stopped', this.tasks.stopRun(id));
  }

  /** Resolves with whether the answer counts. Another answer for the same task may be on its way. */
  async resolveApproval(
    approval: Pick<PendingWorkflowApproval, 'taskId' | 'workItemId'>,
    approved: boolean,
    note?: string,
  ): Promise<boolean> {
    if (this.tasks.resolvingApprovals().has(approval.taskId)) return false;
    ignoreSecondClick();
    const isDone = await this.toasts.orTell('Approval Not Updated', async () => {
      await this.tasks.resolveApproval(approval, approved, note);
      this.toasts.success(approved ? 'Workflow Approved' : 'Workflow Rejected');
      return true;
    });
    return isDone ?? false;
  }

  private async tell(title: string, command: Promise<void>): Promise<void> {
    ignoreSecondClick();
    await this.toasts.orTell(title, () => command);
  }
}

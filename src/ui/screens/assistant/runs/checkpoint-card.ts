/*
 * Shows one decision of a run and lets the user approve or reject it while the run waits. The item
 * arrives as an input, while the live gate comes from the task store under the same task. Only
 * when the two belong together can the card act. A decision goes through the task store, its
 * outcome appears as a toast or as a failure text, and then the shared list of decisions is read
 * again.
 */
import { Component, computed, inject, input, signal } from '@angular/core';
import { RouterLink } from '@angular/router';

import type { HumanWorkItem, HumanWorkStatus } from '#shared/records/human-work';

import { runningDuration } from '../../../kit/activity/durations';
import { IconComponent } from '../../../kit/icon/icon';
import type { IconName } from '../../../kit/icon/icons';
import { tickingClock } from '../../../kit/small/ticking-clock';
import { failureText } from '../../../services/failure-text';
import { TaskStore } from '../../../services/task-store';
import { ToastService } from '../../../services/toast';
import { ChatRuns } from './chat-runs';

interface StatusLook {
  readonly label: string;
  readonly icon: IconName;
}

const STATUS: Readonly<Record<HumanWorkStatus, StatusLook>> = {
  pending: { label: 'Waiting for you', icon: 'shield' },
  approved: { label: 'Approved', icon: 'check' },
  rejected: { label: 'Rejected', icon: 'alert' },
  expired: { label: 'Expired', icon: 'alert' },
  cancelled: { label: 'Cancelled', icon: 'alert' },
};

/** A decision that a run waits or waited for. */
@Component({
  selector: 'qx-checkpoint-card',
  imports: [IconComponent, RouterLink],
  host: {
    role: 'group',
    'aria-label': 'Workflow checkpoint',
    '[attr.data-status]': 'item().status',
  },
  templateUrl: './checkpoint-card.html',
  styleUrl: './checkpoint-card.css',
})
export class CheckpointCardComponent {
  private readonly tasks = inject(TaskStore);
  private readonly runs = inject(ChatRuns);
  private readonly toasts = inject(ToastService);
  private readonly now = tickingClock();

  readonly item = input.required<HumanWorkItem>();

  protected readonly note = signal('');
  protected readonly failure = signal('');
  /** The user has to say twice that the run is to end. */
  protected readonly confirmsReject = signal(false);

  protected readonly look = computed(() => STATUS[this.item().status]);
  /**
   * One run can pass several checkpoints, and the store holds its gate by task id. Comparing the
   * work item id keeps the card of an earlier checkpoint from taking over the gate of a later one.
   */
  private readonly gate = computed(() => {
    const gate = this.tasks.pendingApprovals().get(this.item().taskId);
    return gate?.workItemId === this.item().id ? gate : undefined;
  });
  protected readonly isActionable = computed(
    () => this.item().status === 'pending' && this.gate() !== undefined,
  );
  /**
   * An empty gate message also falls back to the description, which is why this is not a ??
   * operator.
   */
  protected readonly message = computed(() => this.gate()?.message || this.item().description);
  /**
   * A missing gate or expiry counts as 0, which lies behind the clock, so no text is shown.
   */
  protected readonly timeLeft = computed(() => {
    const left = (this.gate()?.expiresAt ?? 0) - this.now();
    return left > 0 ? `${runningDuration(left)} left` : '';
  });
  protected readonly isSaving = computed(() =>
    this.tasks.resolvingApprovals().has(this.item().taskId),
  );

  protected async decide(approved: boolean): Promise<void> {
    // Held in a constant, because the computed gate can change while the call is awaited.
    const gate = this.gate();
    if (!gate || !this.isActionable() || this.isSaving()) return;
    this.confirmsReject.set(false);
    this.failure.set('');
    try {
      await this.tasks.resolveApproval(gate, approved, this.note());
      if (approved) {
        const what = 'The workflow is continuing from this checkpoint.';
        this.toasts.success('Workflow Approved', what);
      } else {
        const what = 'The workflow was cancelled and your decision was recorded.';
        this.toasts.success('Workflow Rejected', what);
      }
    } catch (error) {
      this.failure.set(failureText(error, 'Your decision was not saved. Try again.'));
    }
    // Runs after a failure too, since the item may have changed elsewhere. A failed reload is
    // swallowed, so it can't make a recorded decision look lost.
    await this.runs.loadDecisions().catch(() => undefined);
  }
}

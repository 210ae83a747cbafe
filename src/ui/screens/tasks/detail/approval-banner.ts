/*
 * Shows a pending approval with a note field, a countdown and two buttons, and passes the answer
 * on. A ticking clock drives the countdown, from which both its text and the urgent look are
 * derived. The store tells whether an answer is being saved; the banner keeps no such state of its
 * own.
 */
import { Component, computed, inject, input, signal } from '@angular/core';

import type { PendingWorkflowApproval } from '#shared/records/task';

import { runningDuration } from '../../../kit/activity/durations';
import { TaskSteering } from '../../../kit/activity/task-steering';
import { IconComponent } from '../../../kit/icon/icon';
import { tickingClock } from '../../../kit/small/ticking-clock';
import { TaskStore } from '../../../services/task-store';

/** With less time than this, in seconds, the banner gets urgent. */
const URGENT = 60;

/** A decision that the run waits for. */
@Component({
  selector: 'qx-approval-banner',
  imports: [IconComponent],
  host: { role: 'region', 'aria-labelledby': 'qx-approval-title', '[class.urgent]': 'isUrgent()' },
  template: `
    <span class="qx-symbol" [class]="isUrgent() ? 'qx-tone-danger' : 'qx-tone-warning'">
      <qx-icon name="shield" [size]="18" />
    </span>
    <div class="question">
      <h2 id="qx-approval-title">
        Approval Required
        @if (countdown()) {
          — <span class="countdown">{{ countdownText() }}</span>
        }
      </h2>
      <p class="message">{{ approval().message }}</p>
      <textarea
        #field
        class="qx-input"
        rows="2"
        maxlength="4000"
        aria-label="Note"
        placeholder="Add a note to your decision…"
        [value]="note()"
        (input)="note.set(field.value)"
      ></textarea>
      <div class="buttons">
        <button
          type="button"
          class="qx-button"
          [attr.aria-disabled]="isSaving()"
          (click)="resolve(false)"
        >
          Reject
        </button>
        <button
          type="button"
          class="qx-button qx-button-primary"
          [attr.aria-disabled]="isSaving()"
          (click)="resolve(true)"
        >
          {{ isSaving() ? 'Saving…' : 'Approve' }}
        </button>
      </div>
    </div>
  `,
  styleUrl: './approval-banner.css',
})
export class ApprovalBannerComponent {
  readonly approval = input.required<PendingWorkflowApproval>();

  private readonly store = inject(TaskStore);
  private readonly steering = inject(TaskSteering);
  private readonly now = tickingClock();
  /**
   * Read once at creation and then fixed, unlike the clock itself. It lets countdown tell an
   * approval that had expired before the banner appeared from one that ran out while it was shown.
   */
  private readonly openedAt = this.now();

  protected readonly note = signal('');
  /**
   * Looked up by task id, so the buttons follow the store even when the saving was started
   * elsewhere.
   */
  protected readonly isSaving = computed(() =>
    this.store.resolvingApprovals().has(this.approval().taskId),
  );
  /** In seconds. Once it has run out, only the main process knows whether an answer still counts. */
  protected readonly countdown = computed(() => {
    const { expiresAt } = this.approval();
    // Rounded up, so the last part of a second still counts as 1: with 400 ms left this gives 1,
    // and it reaches 0 only at the expiry itself.
    const left = Math.ceil((expiresAt - this.now()) / 1000);
    if (left > 0) return left;
    // The heading hides the countdown for 0 and undefined alike, but isUrgent tells them apart: 0
    // is below the limit, undefined counts as Infinity.
    return expiresAt <= this.openedAt ? 0 : undefined;
  });
  protected readonly countdownText = computed(() =>
    runningDuration((this.countdown() ?? 0) * 1000),
  );
  /**
   * Exactly 60 is not yet urgent. With 59.2 seconds left the countdown is still 60, and the look
   * changes at 59.
   */
  protected readonly isUrgent = computed(() => (this.countdown() ?? Infinity) < URGENT);

  protected async resolve(approved: boolean): Promise<void> {
    // The note goes along with a rejection as well as with an approval.
    await this.steering.resolveApproval(this.approval(), approved, this.note());
  }
}

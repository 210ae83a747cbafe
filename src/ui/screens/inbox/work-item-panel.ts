/*
 * Lets the user reassign one work item, move its times and add a review comment with evidence.
 * What is typed lives in the shared `WorkDraft` and not here, so it outlasts this component when
 * the page shows something else. Saving and commenting send the draft over IPC and then reload the
 * work items in `InboxView`.
 */
import { Component, type OnInit, inject, input, signal } from '@angular/core';

import { IPC } from '#shared/channels';
import {
  HUMAN_WORK_PRIORITIES,
  type HumanWorkEvidence,
  type HumanWorkItemView,
  type HumanWorkPriority,
} from '#shared/records/human-work';
import { counted } from '#shared/text/counted';

import { SelectComponent } from '../../kit/select/select';
import { MomentPipe } from '../../kit/time/moment';
import { IpcClient } from '../../services/ipc-client';
import { ToastService } from '../../services/toast';
import { InboxView } from './inbox-view';
import { fromLocalTime, toLocalTime } from './local-time';
import { MomentFieldComponent } from './moment-field';
import { WorkDraft } from './work-draft';

/**
 * Only the first letter changes: `high` becomes `High`.
 */
export const priorityName = (priority: HumanWorkPriority): string =>
  `${priority.charAt(0).toUpperCase()}${priority.slice(1)}`;

/** Who decides until when, and what reviewers have said. */
@Component({
  selector: 'qx-work-item-panel',
  imports: [MomentPipe, MomentFieldComponent, SelectComponent],
  host: { role: 'region', 'aria-label': 'Manage approval' },
  templateUrl: './work-item-panel.html',
  styleUrl: './work-item-panel.css',
})
export class WorkItemPanelComponent implements OnInit {
  readonly item = input.required<HumanWorkItemView>();

  private readonly ipc = inject(IpcClient);
  private readonly toasts = inject(ToastService);
  private readonly view = inject(InboxView);
  protected readonly counted = counted;
  protected readonly draft = inject(WorkDraft);

  protected readonly priorities = HUMAN_WORK_PRIORITIES.map((value) => ({
    value,
    label: priorityName(value),
  }));
  protected readonly evidence = signal<readonly HumanWorkEvidence[]>([]);

  /**
   * A required input cannot be read before it is bound, so this waits for `ngOnInit` instead of a
   * constructor. It runs once, for the item that the panel starts with.
   */
  ngOnInit(): void {
    void this.loadEvidence(this.item().taskId);
  }

  protected tick(id: string, ticked: boolean): void {
    this.draft.selectedEvidenceIds.update((ids) =>
      ticked ? [...ids, id] : ids.filter((other) => other !== id),
    );
  }

  protected async saveWork(): Promise<void> {
    const { id, dueAt } = this.item();
    // If the field still shows the stored time, that time is sent unchanged: 10:00:30 shows as
    // 10:00, and converting it back would lose the 30 seconds. An emptied due field makes
    // `fromLocalTime` throw before anything is sent, whereas an empty escalation means none.
    const due = this.draft.dueAt();
    await this.toasts.orTell('Work Item Not Updated', async () => {
      await this.ipc.invoke(IPC.humanWork.update, {
        id,
        assignee: this.draft.assignee(),
        priority: this.draft.priority(),
        // The field has no seconds.
        dueAt: due === toLocalTime(dueAt) ? dueAt : fromLocalTime(due),
        escalationAt: this.draft.escalationAt() ? fromLocalTime(this.draft.escalationAt()) : null,
      });
      await this.view.loadWorkItems();
      this.toasts.success('Work Item Updated');
    });
  }

  protected async addComment(): Promise<void> {
    // Kept from before the call, since the draft may belong to another item when the answer comes.
    const { id } = this.item();
    await this.toasts.orTell('Comment Not Added', async () => {
      await this.ipc.invoke(IPC.humanWork.comment, {
        id,
        author: this.draft.author(),
        content: this.draft.comment(),
        evidenceIds: [...this.draft.selectedEvidenceIds()],
      });
      // The user may write about another item by now.
      if (this.draft.workId() === id) {
        // Cleared before the reload, so a failing reload does not leave a comment that is already
        // stored in the field, where it would also go along with the decision.
        this.draft.comment.set('');
        this.draft.selectedEvidenceIds.set([]);
      }
      await this.view.loadWorkItems();
      this.toasts.success('Review Evidence Added');
    });
  }

  /**
   * A failed call counts as no evidence, so the rest of the panel stays usable.
   */
  private async loadEvidence(taskId: string): Promise<void> {
    this.evidence.set(
      await this.ipc.invoke(IPC.humanWork.taskEvidence, { taskId }).catch(() => []),
    );
  }
}

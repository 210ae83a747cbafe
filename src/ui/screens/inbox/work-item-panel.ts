import { DatePipe } from '@angular/common';
import { Component, effect, inject, input, model, signal, untracked } from '@angular/core';

import { IPC } from '#shared/channels';
import {
  HUMAN_WORK_PRIORITIES,
  type HumanWorkEvidence,
  type HumanWorkItemView,
  type HumanWorkPriority,
} from '#shared/records/human-work';

import { SelectComponent } from '../../kit/select/select';
import { failureText } from '../../services/failure-text';
import { IpcClient } from '../../services/ipc-client';
import { ToastService } from '../../services/toast';
import { InboxView } from './inbox-view';
import { fromLocalTime, toLocalTime } from './local-time';
import { MomentFieldComponent } from './moment-field';

const label = (priority: HumanWorkPriority): string =>
  `${priority.charAt(0).toUpperCase()}${priority.slice(1)}`;

/** Who decides until when, and what reviewers have said. */
@Component({
  selector: 'qx-work-item-panel',
  imports: [DatePipe, MomentFieldComponent, SelectComponent],
  host: { role: 'region', 'aria-label': 'Manage approval' },
  templateUrl: './work-item-panel.html',
  styleUrl: './work-item-panel.css',
})
export class WorkItemPanelComponent {
  readonly item = input.required<HumanWorkItemView>();
  /** Also goes with the decision itself. */
  readonly comment = model.required<string>();

  private readonly ipc = inject(IpcClient);
  private readonly toasts = inject(ToastService);
  private readonly view = inject(InboxView);

  protected readonly priorities = HUMAN_WORK_PRIORITIES.map((value) => ({
    value,
    label: label(value),
  }));
  protected readonly assignee = signal('');
  protected readonly priority = signal<HumanWorkPriority>('normal');
  protected readonly dueAt = signal('');
  protected readonly escalationAt = signal('');
  protected readonly author = signal('Local reviewer');
  protected readonly evidence = signal<readonly HumanWorkEvidence[]>([]);
  protected readonly selectedEvidenceIds = signal<readonly string[]>([]);

  constructor() {
    // Once: what the user types stays when the item is loaded again.
    const start = effect(() => {
      const { assignee, priority, dueAt, escalationAt, taskId } = this.item();
      this.assignee.set(assignee);
      this.priority.set(priority);
      this.dueAt.set(toLocalTime(dueAt));
      this.escalationAt.set(toLocalTime(escalationAt));
      untracked(() => this.loadEvidence(taskId));
      start.destroy();
    });
  }

  protected tick(id: string, ticked: boolean): void {
    this.selectedEvidenceIds.update((ids) =>
      ticked ? [...ids, id] : ids.filter((other) => other !== id),
    );
  }

  protected async saveWork(): Promise<void> {
    try {
      await this.ipc.invoke(IPC.humanWork.update, {
        id: this.item().id,
        assignee: this.assignee(),
        priority: this.priority(),
        dueAt: fromLocalTime(this.dueAt()),
        escalationAt: this.escalationAt() ? fromLocalTime(this.escalationAt()) : null,
      });
      await this.view.loadWorkItems();
      this.toasts.success('Work Item Updated');
    } catch (error) {
      this.toasts.error('Work Item Not Updated', failureText(error, 'Try again.'));
    }
  }

  protected async addComment(): Promise<void> {
    try {
      await this.ipc.invoke(IPC.humanWork.comment, {
        id: this.item().id,
        author: this.author(),
        content: this.comment(),
        evidenceIds: [...this.selectedEvidenceIds()],
      });
      this.comment.set('');
      this.selectedEvidenceIds.set([]);
      await this.view.loadWorkItems();
      this.toasts.success('Review Evidence Added');
    } catch (error) {
      this.toasts.error('Comment Not Added', failureText(error, 'Try again.'));
    }
  }

  private async loadEvidence(taskId: string): Promise<void> {
    this.evidence.set(
      await this.ipc.invoke(IPC.humanWork.taskEvidence, { taskId }).catch(() => []),
    );
  }
}

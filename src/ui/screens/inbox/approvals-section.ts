/*
 * Lists the approvals that the inbox view has gathered and carries out what the user decides on
 * them. A decision goes through the task steering; after it succeeds, the draft is closed if it
 * belongs to that approval, and the work items are loaded again. The draft also holds which item's
 * details are open, so the menu, the toggle and the note sent with a decision all look at the same
 * state.
 */
import { Component, inject } from '@angular/core';
import { Router, RouterLink } from '@angular/router';

import type { HumanWorkItemView } from '#shared/records/human-work';

import { runningDuration } from '../../kit/activity/durations';
import { TaskSteering } from '../../kit/activity/task-steering';
import { StatusBadgeComponent } from '../../kit/badge/status-badge';
import type { ActionMenuItem } from '../../kit/menu/menu-entries';
import { tickingClock } from '../../kit/small/ticking-clock';
import { MomentPipe } from '../../kit/time/moment';
import { TaskStore } from '../../services/task-store';
import { SECTIONS } from './categories';
import { InboxEntryComponent } from './inbox-entry';
import { InboxSectionComponent } from './inbox-section';
import { type InboxApproval, InboxView } from './inbox-view';
import { WorkDraft } from './work-draft';
import { WorkItemPanelComponent, priorityName } from './work-item-panel';

/** Runs that wait for a decision, and the latest decisions. */
@Component({
  selector: 'qx-approvals-section',
  imports: [
    MomentPipe,
    InboxEntryComponent,
    InboxSectionComponent,
    RouterLink,
    StatusBadgeComponent,
    WorkItemPanelComponent,
  ],
  host: { '[class.nothing]': 'view.approvals().length === 0' },
  templateUrl: './approvals-section.html',
  styleUrl: './approvals-section.css',
})
export class ApprovalsSectionComponent {
  protected readonly view = inject(InboxView);
  protected readonly draft = inject(WorkDraft);
  private readonly tasks = inject(TaskStore);
  private readonly router = inject(Router);
  private readonly steering = inject(TaskSteering);
  private readonly now = tickingClock();

  protected readonly texts = SECTIONS.approvals;

  /**
   * Reads the ticking clock, so the remaining time counts down by itself. With exactly 0 ms left
   * the text is already "Expired". Assignee, priority and escalation follow only if a work item is
   * known.
   */
  protected noteOf({ expiresAt, work }: InboxApproval): string {
    const left = expiresAt - this.now();
    const expiry = left > 0 ? `Expires in ${runningDuration(left)}` : 'Expired';
    if (!work) return expiry;
    const escalated = work.escalated ? ' · escalated' : '';
    return `${expiry} · ${work.assignee} · ${priorityName(work.priority)}${escalated}`;
  }

  /**
   * The set is keyed by the id of the task, not by that of the work item.
   */
  protected isResolving({ taskId }: InboxApproval): boolean {
    return this.tasks.resolvingApprovals().has(taskId);
  }

  protected async resolve(approval: InboxApproval, approved: boolean): Promise<void> {
    // The check for undefined keeps an approval without a work item from matching a draft that has
    // no id either.
    const isOpen = approval.work !== undefined && approval.work.id === this.draft.workId();
    // Read before the first await, as the user can change or close the draft while the decision is
    // on its way. A comment written for another item is not sent along.
    const note = isOpen ? this.draft.comment() : '';
    if (!(await this.steering.resolveApproval(approval, approved, note))) return;
    // Another item's panel may be open by now.
    if (this.draft.workId() === approval.work?.id) this.draft.close();
    // The decision has been made by now, so a failed reload is ignored and the former list stays.
    await this.view.loadWorkItems().catch(() => undefined);
  }

  /**
   * "Manage" is offered only with a work item, and its label tells what the next pick will do.
   */
  protected menuOf({ work }: InboxApproval): readonly ActionMenuItem[] {
    const manage = {
      id: 'manage',
      label: work?.id === this.draft.workId() ? 'Close details' : 'Manage',
      icon: 'edit',
    } as const;
    return [{ id: 'review', label: 'Review task', icon: 'tasks' }, ...(work ? [manage] : [])];
  }

  /**
   * The ids are those from `menuOf`. Whatever isn't `review` counts as managing, so a third entry
   * needs a branch of its own.
   */
  protected pick(id: string, { taskId, work }: InboxApproval): void {
    if (id === 'review') void this.router.navigate(['/tasks', taskId]);
    else if (work) this.manageWork(work);
  }

  /**
   * Picking the item that is open closes it; another item is handed to the draft instead.
   */
  private manageWork(item: HumanWorkItemView): void {
    if (this.draft.workId() === item.id) this.draft.close();
    else this.draft.open(item);
  }
}

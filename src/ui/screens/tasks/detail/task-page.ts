/*
 * Puts together the page of one task from cards that mostly take the task, its id or its latest
 * steps as inputs. The task itself comes from the parent, while steps, approvals and agent
 * requests are read from services as signals, so the cards follow them without any loading here.
 * Two effects add what signals alone do not do: one claims the agents' requests for this task as
 * long as the page shows it, the other selects the task again in the store when its run ends.
 */
import { Component, computed, effect, inject, input, untracked } from '@angular/core';

import type { Task } from '#shared/records/task';

import { latestAttempt } from '../../../kit/activity/latest-attempt';
import { AgentRequestCardComponent } from '../../../kit/activity/requests/agent-request-card';
import { TaskRunComponent } from '../../../kit/activity/run/task-run';
import { PageHeaderComponent } from '../../../kit/page/page-header';
import { AgentRequestService } from '../../../services/agent-requests';
import { isSettled } from '../../../services/task-list';
import { TaskStore } from '../../../services/task-store';
import { ApprovalBannerComponent } from './approval-banner';
import { TaskActionsComponent } from './task-actions';
import { TaskAnswerComponent } from './task-answer';
import { TaskCommands } from './task-commands';
import { TaskFactsComponent } from './task-facts';
import { TaskFailureComponent } from './task-failure';
import { TaskFilesComponent } from './task-files';
import { TaskStepsComponent } from './task-steps';

/** Everything about one task: what it was asked, how it went, and what came of it. */
@Component({
  selector: 'qx-task-page',
  imports: [
    AgentRequestCardComponent,
    ApprovalBannerComponent,
    PageHeaderComponent,
    TaskActionsComponent,
    TaskAnswerComponent,
    TaskFactsComponent,
    TaskFailureComponent,
    TaskFilesComponent,
    TaskRunComponent,
    TaskStepsComponent,
  ],
  providers: [TaskCommands],
  template: `
    <qx-page-header [title]="task().name" [subtitle]="'Task ' + task().id">
      <qx-task-actions [task]="task()" />
    </qx-page-header>
    <div class="content">
      @for (request of requests(); track request.id) {
        <qx-agent-request-card class="qx-card" [request]="request" />
      }
      <qx-task-run class="qx-card run" [taskId]="task().id" />
      @for (approval of approvals(); track approval.workItemId) {
        <qx-approval-banner [approval]="approval" />
      }
      @if (task().reply; as reply) {
        <qx-task-answer class="qx-card" [taskId]="task().id" [reply]="reply" />
      }
      @if (isOver() && task().errorMessage) {
        <qx-task-failure class="qx-card" [task]="task()" [steps]="steps()" />
      }
      <qx-task-steps class="qx-card" [task]="task()" [steps]="steps()" />
      <qx-task-files class="qx-card" [taskId]="task().id" [isOver]="isOver()" />
      <qx-task-facts class="qx-card" [task]="task()" />
    </div>
  `,
  styleUrl: './task-page.css',
})
export class TaskPageComponent {
  readonly task = input.required<Task>();

  private readonly store = inject(TaskStore);
  /**
   * A computed string stays equal when the task is replaced by a newer record with the same id.
   * What depends on it, such as the claim below, therefore does not run again at each update of
   * the task.
   */
  private readonly id = computed(() => this.task().id);
  /** Until then, its message says what it waits for. */
  protected readonly isOver = computed(() => isSettled(this.task()));
  /**
   * The store may hold steps of several attempts; the step list and the failure card both get
   * those of the latest one.
   */
  protected readonly steps = computed(() => latestAttempt(this.store.selectedSteps()).steps);
  /**
   * The one approval that may be pending is wrapped in a list, so that the template can track it
   * by its work item. A new work item then gets a fresh banner instead of the old one with changed
   * inputs.
   */
  protected readonly approvals = computed(() => {
    const approval = this.store.pendingApprovals().get(this.id());
    return approval ? [approval] : [];
  });

  private readonly agentRequests = inject(AgentRequestService);
  /** What the agents of this run want to know. They are asked here, and nowhere else meanwhile. */
  protected readonly requests = computed(() => this.agentRequests.forScopes([this.id()]));

  constructor() {
    // The claim returns its own release, which runs when the id changes or the page is destroyed.
    // Without untracked, signals read while claiming would become dependencies and could start the
    // effect over.
    effect((onCleanup) => {
      const id = this.id();
      onCleanup(untracked(() => this.agentRequests.claim([id])));
    });
    // Undefined until the first run of the effect, which tells a task that was over when the page
    // opened from one that ends while it is shown. Only a step from false to true loads again.
    let wasOver: boolean | undefined;
    effect(() => {
      const isOver = this.isOver();
      // No event tells of files. What a run has made is there when it ends.
      if (isOver && wasOver === false) {
        // Untracked, so that what the store reads while selecting does not trigger this effect. A
        // failed load is dropped here and leaves the page as it was.
        untracked(() => this.store.select(this.id())).catch(() => undefined);
      }
      wasOver = isOver;
    });
  }
}

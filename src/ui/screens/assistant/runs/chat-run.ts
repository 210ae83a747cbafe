/*
 * Follows one task from within the chat and draws its progress, a stop button and whatever it asks
 * of the user. The task id is the only key: the task, its steps, the agents' requests and the open
 * decisions are computed from shared services by it, so the view changes as they do. Two effects
 * tie the services to the id, one to follow the run and one to claim its requests. Requests and
 * decisions are drawn whether or not the run is still under way.
 */
import { Component, computed, effect, inject, input, signal, untracked } from '@angular/core';

import { latestAttempt } from '../../../kit/activity/latest-attempt';
import { AgentRequestCardComponent } from '../../../kit/activity/requests/agent-request-card';
import { TaskSteering } from '../../../kit/activity/task-steering';
import { WorkflowStepTimelineComponent } from '../../../kit/activity/timeline/step-timeline';
import { IconComponent } from '../../../kit/icon/icon';
import { AgentRequestService } from '../../../services/agent-requests';
import { isSettled } from '../../../services/task-list';
import { TaskStore } from '../../../services/task-store';
import { ChatRuns } from './chat-runs';
import { CheckpointCardComponent } from './checkpoint-card';
import { currentPhase, runProgress } from './run-phase';

/** A run that a message began: how far it is, and what it needs from the user. */
@Component({
  selector: 'qx-chat-run',
  imports: [
    AgentRequestCardComponent,
    CheckpointCardComponent,
    IconComponent,
    WorkflowStepTimelineComponent,
  ],
  template: `
    @if (isUnderWay()) {
      <div class="run">
        <qx-workflow-step-timeline
          running
          [heading]="phase()"
          [steps]="steps()"
          [progress]="progress()"
          [expandedId]="expandedId()"
          (stepToggle)="expandedId.set(expandedId() === $event ? null : $event)"
        />
        <button type="button" class="qx-button qx-button-small" (click)="steering.cancel(taskId())">
          <qx-icon name="stop" [size]="12" />Stop the run
        </button>
      </div>
    } @else if (isGone() && !answered()) {
      <p>The task of this run was deleted.</p>
    }
    @for (request of requests(); track request.id) {
      <qx-agent-request-card class="qx-card" [request]="request" />
    }
    @for (item of decisions(); track item.id) {
      <qx-checkpoint-card [item]="item" />
    }
  `,
  styles: `
    :host {
      display: grid;
      grid-template-columns: minmax(0, 1fr);
      gap: var(--qx-space-3);
    }

    :host:empty {
      display: none;
    }

    .run {
      display: grid;
      gap: var(--qx-space-3);
      justify-items: start;
    }

    qx-workflow-step-timeline {
      width: 100%;
    }

    p {
      color: var(--qx-text-muted);
    }
  `,
})
export class ChatRunComponent {
  private readonly runs = inject(ChatRuns);
  private readonly tasks = inject(TaskStore);
  private readonly agentRequests = inject(AgentRequestService);
  protected readonly steering = inject(TaskSteering);

  readonly taskId = input.required<string>();
  /** The chat has a result of the run. */
  readonly answered = input(false);

  /**
   * At most one step is open; null means none. Toggling the open step closes it.
   */
  protected readonly expandedId = signal<string | null>(null);
  /**
   * Three outcomes matter below: a task, null for one that is gone, and undefined for one not
   * known yet.
   */
  private readonly task = computed(() => this.runs.find(this.taskId()));
  protected readonly isGone = computed(() => this.task() === null);
  /**
   * An unknown task counts as under way until the chat has its result, so a run just begun shows
   * progress at once, and an old, answered one doesn't flash it while loading. Null is neither,
   * which leaves room for the note about the deleted task.
   */
  protected readonly isUnderWay = computed(() => {
    const task = this.task();
    return task ? !isSettled(task) : task === undefined && !this.answered();
  });
  /**
   * A task without recorded steps counts as having none. Only the latest attempt is used, so the
   * progress, too, leaves out the steps of earlier ones.
   */
  protected readonly steps = computed(
    () => latestAttempt(this.tasks.stepsByTask().get(this.taskId()) ?? []).steps,
  );
  /**
   * Depends on a pending approval as well as on the steps, so the heading can change while no step
   * does.
   */
  protected readonly phase = computed(() =>
    currentPhase(this.task(), this.steps(), this.tasks.pendingApprovals().has(this.taskId())),
  );
  protected readonly progress = computed(() => runProgress(this.steps()));
  protected readonly requests = computed(() => this.agentRequests.forScopes([this.taskId()]));
  protected readonly decisions = computed(() => this.runs.decisionsOf(this.taskId()));

  constructor() {
    this.agentRequests.start();
    // Runs again when the input moves to another task. The promise is not awaited, as an effect
    // can't wait for it.
    effect(() => void this.runs.follow(this.taskId()));
    // What its agents want to know is asked here, and nowhere else meanwhile.
    effect((onCleanup) => {
      // The id is read outside `untracked`, so a new task renews the claim. What claim() itself
      // reads must not trigger the effect. The function it returns runs before the next claim and
      // when the component goes, which gives the requests back.
      const scope = [this.taskId()];
      onCleanup(untracked(() => this.agentRequests.claim(scope)));
    });
  }
}

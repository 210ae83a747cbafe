/*
 * Shows the state of the latest run of a session, and lets the user answer, stop or open it. The
 * session gives the run; its id then picks the steps and the approval from TaskStore and the
 * questions from AgentRequestService. Below any questions the template shows one of three things
 * at most: the progress, why the run ended early, or that it is done. All of this is derived from
 * signals, so nothing has to be refreshed by hand; only the time of opening is kept.
 */
import {
  Component,
  booleanAttribute,
  computed,
  effect,
  inject,
  input,
  output,
  untracked,
} from '@angular/core';

import { latestAttempt } from '../../../kit/activity/latest-attempt';
import { AgentRequestCardComponent } from '../../../kit/activity/requests/agent-request-card';
import { TaskSteering } from '../../../kit/activity/task-steering';
import { IconComponent } from '../../../kit/icon/icon';
import { LoaderComponent } from '../../../kit/small/loader';
import { AgentRequestService } from '../../../services/agent-requests';
import { AppRunSessionService } from '../../../services/app-run-session';
import { TaskStore } from '../../../services/task-store';
import { ApprovalBannerComponent } from '../../tasks/detail/approval-banner';

/**
 * By task status. A status that isn't here gives undefined, and the template then goes on to ask
 * whether the run has just ended.
 */
const FAILURES: Readonly<Record<string, string>> = {
  FAILED: 'This run failed',
  BLOCKED: 'This run is blocked',
  CANCELLED: 'This run was stopped',
};

/** How far the latest run of an app is, what it needs from the user, and why it has ended early. */
@Component({
  selector: 'qx-run-progress',
  imports: [AgentRequestCardComponent, ApprovalBannerComponent, IconComponent, LoaderComponent],
  template: `
    @if (session.latest(); as run) {
      @for (request of requests(); track request.id) {
        <qx-agent-request-card class="qx-card" [request]="request" />
      }
      @if (approval(); as approval) {
        <qx-approval-banner [approval]="approval" />
      }
      @if (session.isRunning()) {
        <div class="running">
          <div class="head">
            @if (isHeld()) {
              <qx-icon name="pause" [size]="18" />
            } @else {
              <qx-loader decorative [size]="18" />
            }
            <p role="status">
              <strong>{{ headline() }}</strong>
              @if (steps().length > 1) {
                <span>Step {{ stepNumber() }} of {{ steps().length }}</span>
              }
            </p>
            <button
              type="button"
              class="qx-button qx-button-small"
              (click)="steering.cancel(run.id)"
            >
              <qx-icon name="stop" [size]="12" />Stop
            </button>
          </div>
          @if (steps().length > 1) {
            <ol>
              @for (step of steps(); track step.id) {
                <li [attr.data-status]="step.status" [title]="step.stepName"></li>
              }
            </ol>
          }
        </div>
      } @else if (failure()) {
        <div class="qx-note" [class]="run.status === 'CANCELLED' ? '' : 'qx-tone-danger'">
          <qx-icon [name]="run.status === 'CANCELLED' ? 'stop' : 'alert'" [size]="15" />
          <div>
            <strong>{{ failure() }}</strong>
            @if (run.errorMessage) {
              <p>{{ run.errorMessage }}</p>
            }
            <button type="button" class="link" (click)="openTask.emit(run.id)">
              See what happened
            </button>
          </div>
        </div>
      } @else if (hasJustEnded()) {
        <div class="qx-note qx-tone-success" role="status">
          <qx-icon name="check-circle" [size]="15" />
          <div>
            <strong>Done</strong>
            <button type="button" class="link" (click)="openTask.emit(run.id)">See the run</button>
          </div>
        </div>
      }
    }
  `,
  styleUrl: './run-progress.css',
})
export class RunProgressComponent {
  /**
   * Comes from the component around this one, so that form, progress and result follow the same
   * runs.
   */
  protected readonly session = inject(AppRunSessionService);
  protected readonly steering = inject(TaskSteering);
  private readonly tasks = inject(TaskStore);
  private readonly agentRequests = inject(AgentRequestService);

  /** Nothing else tells that a run has gone well. */
  readonly tellsEnd = input(false, { transform: booleanAttribute });
  /** The id of the task that the user wants to see. */
  readonly openTask = output<string>();

  /**
   * A text of its own, so that updates of the same run, which leave the id as it is, don't wake
   * what depends on it. Otherwise the effect below would release and claim the requests at each
   * change of status.
   */
  private readonly id = computed(() => this.session.latest()?.id ?? '');
  /**
   * Steps of earlier attempts are left out, so a retried run counts from its first step again. A
   * run whose steps aren't known yet has none.
   */
  protected readonly steps = computed(
    () => latestAttempt(this.tasks.stepsByTask().get(this.id()) ?? []).steps,
  );
  /**
   * Undefined between two steps, or before the first; the headline then has a text of its own.
   */
  private readonly current = computed(() =>
    this.steps().find(({ status }) => status === 'RUNNING'),
  );
  /**
   * Every status but PENDING and RUNNING counts as done, failed steps too. COMPLETED, RUNNING,
   * PENDING gives 1 + 1, so "Step 2 of 3". With all three done it would be 4, which min() holds at
   * 3.
   */
  protected readonly stepNumber = computed(() => {
    const done = this.steps().filter(({ status }) => !['PENDING', 'RUNNING'].includes(status));
    return Math.min(done.length + 1, this.steps().length);
  });
  protected readonly approval = computed(() => this.tasks.pendingApprovals().get(this.id()));
  /**
   * Requests are looked up by scope, and the scope of a run is its task id.
   */
  protected readonly requests = computed(() => this.agentRequests.forScopes([this.id()]));
  /**
   * True when the run waits rather than works; a pause icon then takes the place of the loader.
   */
  protected readonly isHeld = computed(
    () =>
      this.approval() !== undefined ||
      this.requests().length > 0 ||
      this.session.latest()?.status === 'PAUSED',
  );
  /**
   * What the user has to do comes before the status: a paused run with an open approval says
   * "Waiting for your answer", not "Paused". A running one shows the name of its current step, or
   * the general text if no step is running.
   */
  protected readonly headline = computed(() => {
    if (this.approval() || this.requests().length > 0) return 'Waiting for your answer';
    const status = this.session.latest()?.status ?? '';
    if (status === 'PAUSED') return 'Paused';
    if (['CREATED', 'QUEUED'].includes(status)) return 'Waiting for its turn';
    return this.current()?.stepName ?? 'Working on it…';
  });
  /**
   * The record is typed as if every key were there, but the value is undefined for a run that is
   * going on or went well, and when there is no run.
   */
  protected readonly failure = computed(() => FAILURES[this.session.latest()?.status ?? '']);

  /**
   * An ISO text in UTC, so that it can be compared with createdAt as text. That holds only while
   * both have the same form.
   */
  private readonly openedAt = new Date().toISOString();
  /**
   * Only runs created since this component was built are told as done. Opened at 10:00, a run
   * created at 09:59 and completed at 10:01 shows nothing, while one created at 10:02 does.
   */
  protected readonly hasJustEnded = computed(() => {
    const run = this.session.latest();
    return this.tellsEnd() && run?.status === 'COMPLETED' && run.createdAt >= this.openedAt;
  });

  constructor() {
    // What its agents want to know is asked here, and nowhere else meanwhile.
    effect((onCleanup) => {
      // Read outside untracked(), so this is what the effect depends on: another run means another
      // claim.
      const id = this.id();
      // claim() returns the function that gives the claim back, which runs before the next claim
      // and when the component goes away. untracked() keeps signals read inside claim() from
      // starting the effect again.
      onCleanup(untracked(() => this.agentRequests.claim([id])));
    });
    // One that was running already may wait for somebody.
    void this.tasks.syncPendingApprovals().catch(() => undefined);
  }
}

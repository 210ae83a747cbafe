import {
  Component,
  DestroyRef,
  booleanAttribute,
  computed,
  inject,
  input,
  output,
  signal,
} from '@angular/core';

import type { TaskStepRecord } from '#shared/records/task';

import { AgentActivityStore } from '../../../services/agent-activity-store';
import { AgentRequestService } from '../../../services/agent-requests';
import { IconComponent } from '../../icon/icon';
import { copyToClipboard } from '../../small/clipboard';
import { LoaderComponent } from '../../small/loader';
import { AgentActivityComponent } from '../feed/agent-activity';
import { PastStepComponent, hasEnded } from './past-step';
import { failedAttempt, latestLog } from './step-texts';
import { stepDurationMs } from './step-times';

/** How long a button shows that it has copied, in milliseconds. */
const CONFIRMATION = 2000;

/** The steps of one attempt of a run: what is over, what happens now, and what is still to come. */
@Component({
  selector: 'qx-workflow-step-timeline',
  imports: [AgentActivityComponent, IconComponent, LoaderComponent, PastStepComponent],
  templateUrl: './step-timeline.html',
  styleUrl: './step-timeline.css',
})
export class WorkflowStepTimelineComponent {
  /** Shown in this order. */
  readonly steps = input.required<readonly TaskStepRecord[]>();
  readonly running = input(false, { transform: booleanAttribute });
  readonly heading = input('');
  /** In percent. */
  readonly progress = input<number | null>(null);
  /** The id of the step that is open. */
  readonly expandedId = input<string | null>(null);
  /** The id of a step whose head was clicked. */
  readonly stepToggle = output<string>();

  private readonly activity = inject(AgentActivityStore);
  private readonly requests = inject(AgentRequestService);
  protected readonly copiedKey = signal<string | undefined>(undefined);
  private forget: ReturnType<typeof setTimeout> | undefined;

  protected readonly pastSteps = computed(() => this.steps().filter(hasEnded));
  /** More than one, where steps run at the same time. */
  protected readonly runningSteps = computed(() =>
    this.steps()
      .filter(({ status }) => status === 'RUNNING')
      .map((step) => ({
        step,
        isWaiting: this.running() && step.stepType === 'HUMAN_APPROVAL',
        failedAttempt: failedAttempt(step),
        latestLog: latestLog(step),
      })),
  );
  /** Nothing goes on until somebody has decided or answered. */
  protected readonly waitsFor = computed(() => {
    const steps = this.runningSteps();
    const [first] = steps;
    if (!this.running() || !first) return '';
    if (steps.every(({ isWaiting }) => isWaiting)) return 'approval';
    return this.requests.forScopes([first.step.taskId]).length > 0 ? 'your answer' : '';
  });
  protected readonly pendingSteps = computed(() =>
    this.steps().filter(({ status }) => status === 'PENDING'),
  );
  protected readonly total = computed(() =>
    this.steps().reduce((total, step) => total + stepDurationMs(step), 0),
  );
  /** Whether an agent works in a running step. */
  protected readonly hasAgentActivity = computed(() => {
    const step = this.runningSteps()[0]?.step;
    const start = Date.parse(step?.startedAt ?? '') || 0;
    const { items, turnStartedAt } = this.activity.forScope(step?.taskId);
    return (turnStartedAt > 0 && turnStartedAt >= start) || items.some((item) => item.at >= start);
  });

  constructor() {
    inject(DestroyRef).onDestroy(() => clearTimeout(this.forget));
  }

  protected async copyPayload(key: string, text: string): Promise<void> {
    if (!text || !(await copyToClipboard(text))) return;
    this.copiedKey.set(key);
    clearTimeout(this.forget);
    this.forget = setTimeout(() => this.copiedKey.set(undefined), CONFIRMATION);
  }
}

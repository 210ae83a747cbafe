import {
  Component,
  DestroyRef,
  ElementRef,
  afterRenderEffect,
  computed,
  inject,
  signal,
  viewChild,
} from '@angular/core';
import { RouterLink } from '@angular/router';

import type { TaskStepRecord } from '#shared/records/task';

import { latestAttempt } from '../../kit/activity/latest-attempt';
import { TaskSteering } from '../../kit/activity/task-steering';
import { statusText } from '../../kit/badge/status-text';
import { IconComponent } from '../../kit/icon/icon';
import { IconButtonComponent } from '../../kit/icon/icon-button';
import { LoaderComponent } from '../../kit/small/loader';
import { MomentPipe } from '../../kit/time/moment';
import { readStored, writeStored } from '../../services/stored-value';
import { isSettled } from '../../services/task-list';
import { TaskStore } from '../../services/task-store';
import { CurrentRoute } from '../current-route';
import { activeTasks } from './active-tasks';
import { stepSummary, tailLogsText, tipPlace } from './rail-step';

const HIDDEN_KEY = 'qx.executionRail.hidden';
/** Whoever only passes on the way to the page below is not stopped. */
const SHOW_AFTER_MS = 500;
/** Leaves time to get from a step into its explanation. */
const HIDE_AFTER_MS = 200;
/** A loop over a long list has thousands of steps. Drawing them all would stop the window. */
const MOST_DRAWN = 60;

/** The run that matters most at the moment, step by step. */
@Component({
  selector: 'qx-execution-rail',
  imports: [MomentPipe, IconButtonComponent, IconComponent, LoaderComponent, RouterLink],
  templateUrl: './execution-rail.html',
  styleUrl: './execution-rail.css',
})
export class ExecutionRail {
  private readonly tasks = inject(TaskStore);
  private readonly route = inject(CurrentRoute);
  protected readonly steering = inject(TaskSteering);

  private readonly runningMarker = viewChild('running', { read: ElementRef<HTMLElement> });
  protected readonly hidden = signal(readStored(HIDDEN_KEY) === true);
  private readonly hovered = signal<{ id: string; x: number; y: number } | undefined>(undefined);
  /** Opens or closes the explanation. */
  private tipTimer: ReturnType<typeof setTimeout> | undefined;

  /** The assistant shows the progress of its own runs. */
  protected readonly isWanted = computed(() => this.route.path() !== '/assistant');
  protected readonly activeTasks = computed(() => activeTasks(this.tasks.tasks()));
  protected readonly task = computed(() => this.activeTasks()[0]);
  /** Nothing moves then: it can take hours. */
  protected readonly waits = computed(() => this.task()?.status === 'PAUSED');
  protected readonly hasFinishedTask = computed(() => this.tasks.tasks().some(isSettled));
  protected readonly attempt = computed(() =>
    latestAttempt(this.tasks.stepsByTask().get(this.task()?.id ?? '') ?? []),
  );
  /** The steps around the one that began last, and how many come before them. */
  protected readonly drawn = computed(() => {
    const { steps } = this.attempt();
    // The rounds of a loop stand behind the steps that come after it.
    const latest = steps.reduce((found, { startedAt }, index) => {
      return startedAt && startedAt >= (steps[found]?.startedAt ?? '') ? index : found;
    }, 0);
    const last = Math.min(Math.max(latest + MOST_DRAWN / 2, MOST_DRAWN), steps.length);
    const before = Math.max(last - MOST_DRAWN, 0);
    return { before, steps: steps.slice(before, last) };
  });
  protected readonly kicker = computed(() => {
    const { length } = this.activeTasks();
    if (length > 1) return `${length} active runs`;
    return this.waits() ? 'Waiting for approval' : 'Workflow running';
  });
  protected readonly tip = computed(() => {
    const hovered = this.hovered();
    const step = this.attempt().steps.find(({ id }) => id === hovered?.id);
    return hovered && step && { ...hovered, step, log: tailLogsText(step) };
  });
  protected readonly stepSummary = stepSummary;
  protected readonly statusText = statusText;

  constructor() {
    inject(DestroyRef).onDestroy(() => this.keepTip());
    // The step that runs stays in view.
    afterRenderEffect(() => {
      const running = this.runningMarker()?.nativeElement.closest('button');
      running?.scrollIntoView({ behavior: 'smooth', inline: 'start', block: 'nearest' });
    });
    // What fails to load arrives with the next event.
    this.tasks.load().catch(() => undefined);
  }

  protected setHidden(hidden: boolean): void {
    this.hidden.set(hidden);
    writeStored(HIDDEN_KEY, hidden);
  }

  protected showTipSoon(step: TaskStepRecord, { currentTarget }: Event): void {
    this.keepTip();
    this.tipTimer = setTimeout(() => this.showTip(step, currentTarget), SHOW_AFTER_MS);
  }

  protected showTip({ id }: TaskStepRecord, at: EventTarget | null): void {
    if (!(at instanceof HTMLElement)) return;
    this.keepTip();
    this.hovered.set({ id, ...tipPlace(at.getBoundingClientRect(), innerWidth) });
  }

  protected scheduleHide(): void {
    this.keepTip();
    this.tipTimer = setTimeout(() => this.hovered.set(undefined), HIDE_AFTER_MS);
  }

  protected keepTip(): void {
    clearTimeout(this.tipTimer);
  }

  protected hideTip(): void {
    this.keepTip();
    this.hovered.set(undefined);
  }
}

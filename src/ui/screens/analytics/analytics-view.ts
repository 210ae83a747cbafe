import { DestroyRef, Injectable, Service, computed, inject, signal } from '@angular/core';
import { type Navigation, Router } from '@angular/router';

import { IPC, IPC_EVENTS } from '#shared/channels';
import {
  MOST_OUTCOMES,
  OPENED_FOLDER_WORKFLOW_ID,
  type Task,
  type TaskOutcomes,
} from '#shared/records/task';

import { localIsoDate } from '../../kit/date/calendar';
import { IpcClient } from '../../services/ipc-client';
import { LoadedValue } from '../../services/loaded-value';
import { ToastService } from '../../services/toast';
import { buildDailyBuckets, statsOf, statusSharesOf } from './figures';
import { type Period, type RangeKey, customPeriod, periodOf } from './period';

const isToTask = (way: Navigation | null | undefined): boolean =>
  way?.finalUrl?.toString().startsWith('/tasks/') === true;

/** The period as it was when the user left for one of its tasks: they come back to the same. */
@Service()
class LeftPeriod {
  days: { readonly range: RangeKey; readonly from: string; readonly to: string } | undefined;
}

/** The chosen period, and what became of its tasks. It follows them as they change. */
@Injectable()
export class AnalyticsView {
  private readonly ipc = inject(IpcClient);
  private readonly toasts = inject(ToastService);
  private readonly outcomes = new LoadedValue<TaskOutcomes>({ tasks: [], before: 0 });

  readonly range = signal<RangeKey>('week');
  readonly period = signal<Period>(periodOf('week', new Date()));
  /** The days of the period, as the date fields have them. */
  readonly customFrom = signal('');
  readonly customTo = signal('');

  /** Until the first tasks are there, no figure is known. */
  readonly unread = computed(() => this.outcomes.loading() && !this.outcomes.loaded());
  readonly filtered = computed(() => this.outcomes.value().tasks);
  readonly stats = computed(() => statsOf(this.filtered(), this.outcomes.value().before));
  readonly dailyBuckets = computed(() => buildDailyBuckets(this.filtered(), this.period()));
  readonly statusShares = computed(() => statusSharesOf(this.filtered()));
  /** Set when the period has more tasks than can be shown: older ones are left out. */
  readonly countedSince = computed(() => this.filtered()[MOST_OUTCOMES - 1]?.createdAt);

  constructor() {
    const stops = [
      this.ipc.on(IPC_EVENTS.taskUpdated, (task) => this.take(task)),
      this.ipc.on(IPC_EVENTS.taskDeleted, (deleted) => this.drop(deleted?.id)),
    ];
    const left = inject(LeftPeriod);
    const router = inject(Router);
    inject(DestroyRef).onDestroy(() => {
      stops.forEach((stop) => stop());
      const days = { range: this.range(), from: this.customFrom(), to: this.customTo() };
      left.days = isToTask(router.currentNavigation()) ? days : undefined;
    });
    const isBack = isToTask(router.currentNavigation()?.previousNavigation);
    const { range = 'week', from = '', to = '' } = (isBack && left.days) || {};
    // A period of which a day is missing leaves this week.
    this.setRange(range === 'custom' ? 'week' : range);
    if (range !== 'custom') return;
    this.customFrom.set(from);
    this.customTo.set(to);
    this.onCustomChange();
  }

  setRange(key: RangeKey): void {
    this.range.set(key);
    if (key === 'custom') return;
    const period = periodOf(key, new Date());
    this.show(period);
    this.customFrom.set(localIsoDate(period.from));
    this.customTo.set(localIsoDate(period.to));
  }

  /** While a day is missing, the last period stays. */
  onCustomChange(): void {
    this.range.set('custom');
    const period = customPeriod(this.customFrom(), this.customTo());
    if (period) this.show(period);
  }

  private show(period: Period): void {
    this.period.set(period);
    const [from, to] = [period.from.toISOString(), period.to.toISOString()];
    void this.toasts.orTell('The tasks of this period could not be read', () =>
      this.outcomes.load(() => this.ipc.invoke(IPC.task.outcomes, { from, to })),
    );
  }

  private take(task: Task | null): void {
    if (!task || task.workflowId === OPENED_FOLDER_WORKFLOW_ID) return;
    const at = Date.parse(task.createdAt);
    const { from, to } = this.period();
    if (!(at >= from.getTime() && at <= to.getTime())) return;
    this.outcomes.change(({ tasks, before }) => ({
      before,
      tasks: tasks.some(({ id }) => id === task.id)
        ? tasks.map((known) => (known.id === task.id ? task : known))
        : [task, ...tasks],
    }));
  }

  private drop(gone: string | undefined): void {
    this.outcomes.change(({ tasks, before }) => ({
      before,
      tasks: tasks.filter(({ id }) => id !== gone),
    }));
  }
}

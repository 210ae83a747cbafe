import { Injectable, computed, inject, signal } from '@angular/core';

import { localIsoDate } from '../../kit/date/calendar';
import { TaskStore } from '../../services/task-store';
import { buildDailyBuckets, statsOf, statusSharesOf, tasksWithin } from './figures';
import { type Period, type RangeKey, customPeriod, periodOf } from './period';

/** The chosen period, and what the window's tasks say about it. It follows them as they change. */
@Injectable()
export class AnalyticsView {
  private readonly store = inject(TaskStore);
  private readonly tasks = this.store.tasks;

  readonly range = signal<RangeKey>('week');
  readonly period = signal<Period>(periodOf('week', new Date()));
  /** The days of the period, as the date fields have them. */
  readonly customFrom = signal('');
  readonly customTo = signal('');

  readonly filtered = computed(() => {
    const { from, to } = this.period();
    return tasksWithin(this.tasks(), from.getTime(), to.getTime());
  });
  readonly stats = computed(() => statsOf(this.tasks(), this.filtered(), this.period()));
  readonly dailyBuckets = computed(() => buildDailyBuckets(this.filtered(), this.period()));
  readonly statusShares = computed(() => statusSharesOf(this.filtered()));
  /** Set when the period, or the one it is compared with, has older tasks than the window knows. */
  readonly countedSince = computed(() => {
    const since = this.store.completeSince();
    const { from, to } = this.period();
    return since && Date.parse(since) > 2 * from.getTime() - to.getTime() ? since : null;
  });

  constructor() {
    this.setRange('week');
  }

  setRange(key: RangeKey): void {
    this.range.set(key);
    if (key === 'custom') return;
    const period = periodOf(key, new Date());
    this.period.set(period);
    this.customFrom.set(localIsoDate(period.from));
    this.customTo.set(localIsoDate(period.to));
  }

  /** While a day is missing, the last period stays. */
  onCustomChange(): void {
    this.range.set('custom');
    const period = customPeriod(this.customFrom(), this.customTo());
    if (period) this.period.set(period);
  }
}

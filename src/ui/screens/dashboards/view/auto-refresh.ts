/*
 * Asks the store to refresh the settled widgets at a chosen interval, and again when the page
 * becomes visible. A second, independent timer moves a clock every five seconds, from which the
 * age of the data is written anew. Both timers and the listener last as long as the injector that
 * provides the service.
 */
import { DestroyRef, DOCUMENT, Injectable, computed, inject, signal } from '@angular/core';

import { failureText } from '../../../services/failure-text';
import { ToastService } from '../../../services/toast';
import { DashboardStore } from '../dashboard-store';

const INTERVALS = [
  { value: 0, label: 'No auto-refresh' },
  { value: 30, label: 'Every 30s' },
  { value: 60, label: 'Every minute' },
  { value: 300, label: 'Every 5 minutes' },
  { value: 900, label: 'Every 15 minutes' },
  { value: 3600, label: 'Every hour' },
];
/** The longest that a timer can wait, in seconds. */
const LONGEST = 2_147_483;

/** Keeps the data of the open dashboard fresh, and tells how old it is. */
@Injectable()
export class AutoRefresh {
  private readonly store = inject(DashboardStore);
  private readonly toasts = inject(ToastService);
  private readonly document = inject(DOCUMENT);
  private readonly seconds = signal(0);
  private readonly clock = signal(Date.now());
  private timer: ReturnType<typeof setInterval> | undefined;

  /** In seconds; 0 is off. */
  readonly interval = this.seconds.asReadonly();
  /**
   * An interval that is not among the presets gets an entry of its own, so the select can show it:
   * 45 adds “Every 45s”.
   */
  readonly options = computed(() => {
    const value = this.interval();
    if (INTERVALS.some((preset) => preset.value === value)) return INTERVALS;
    return [...INTERVALS, { value, label: `Every ${value}s` }];
  });
  readonly updatedLabel = computed(() => {
    const at = this.store.lastUpdatedAt();
    return at === undefined ? undefined : ageText(this.clock() - at);
  });

  constructor() {
    const ticking = setInterval(() => this.clock.set(Date.now()), 5000);
    const onVisible = () => {
      if (!this.document.hidden && this.interval() > 0) this.store.refreshSettledWidgets();
    };
    this.document.addEventListener('visibilitychange', onVisible);
    inject(DestroyRef).onDestroy(() => {
      clearInterval(ticking);
      clearInterval(this.timer);
      this.document.removeEventListener('visibilitychange', onVisible);
    });
  }

  /**
   * Replaces the running timer, so there is at most one. Zero, negative numbers and NaN leave it
   * off. The cap matters because browsers hold the delay in 32 bits of milliseconds, and a larger
   * one would fire at once.
   */
  setInterval(seconds: number): void {
    clearInterval(this.timer);
    this.seconds.set(seconds);
    if (!(seconds > 0)) return;
    const pause = Math.min(seconds, LONGEST) * 1000;
    this.timer = setInterval(() => this.store.refreshSettledWidgets(), pause);
  }

  /** Also for the next time that somebody opens the dashboard. */
  async choose(seconds: number): Promise<void> {
    // Takes effect before it is saved, so a failed save costs only the next visit and not this
    // one.
    this.setInterval(seconds);
    try {
      await this.store.saveRefreshInterval(seconds);
    } catch (error) {
      this.toasts.warning('The interval holds only for now', failureText(error, ''));
    }
  }
}

/**
 * The clock may lag behind the last update by some seconds, hence the floor at 0. Units are
 * rounded: 89 seconds give “1m ago”, 90 give “2m ago”, and 59.5 minutes already “1h ago”.
 */
export function ageText(age: number): string {
  const seconds = Math.max(0, Math.round(age / 1000));
  if (seconds < 5) return 'just now';
  if (seconds < 60) return `${seconds}s ago`;
  const minutes = Math.round(seconds / 60);
  return minutes < 60 ? `${minutes}m ago` : `${Math.round(minutes / 60)}h ago`;
}

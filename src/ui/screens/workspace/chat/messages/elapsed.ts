/*
 * Shows how much time has gone by since a given moment, and counts on by itself.
 */
import { Component, computed, input } from '@angular/core';

import { runningDuration } from '../../../../kit/activity/durations';
import { tickingClock } from '../../../../kit/small/ticking-clock';

/** How long something lasts already. */
@Component({
  selector: 'qx-elapsed',
  host: { title: 'Time since the prompt was sent' },
  template: `{{ duration() }}`,
  styles: `
    :host {
      font-variant-numeric: tabular-nums;
    }
  `,
})
export class ElapsedComponent {
  /** Milliseconds since the epoch. */
  readonly since = input.required<number>();
  private readonly now = tickingClock();
  /**
   * Reading the clock signal here makes the text renew itself with each tick, without any change
   * to the input.
   */
  protected readonly duration = computed(() => runningDuration(this.now() - this.since()));
}

/*
 * Draws the progress of a project as a bar of four parts: built, current, failed and the rest.
 * Each part starts at width zero and grows by its number of specs, so the bar needs no percentages
 * of its own. All numbers are derived from the one state that comes in, and a change of it moves
 * the parts.
 */
import { Component, computed, input } from '@angular/core';

import type { ProjectState } from '#shared/projects/project-state';

/** How much of a project is built, what is being built now, and what failed. */
@Component({
  selector: 'qx-spec-progress',
  template: `
    <div
      class="bar"
      role="progressbar"
      [attr.aria-valuenow]="percent()"
      [attr.aria-label]="state().built + ' of ' + state().total + ' specs built'"
    >
      <i class="built" [style.flex-grow]="state().built"></i>
      <i class="current" [style.flex-grow]="current()"></i>
      <i class="failed" [style.flex-grow]="state().failed"></i>
      <i [style.flex-grow]="rest()"></i>
    </div>
    <p>
      <span [title]="state().currentSpec ?? ''">{{ state().currentSpec ?? 'Specs built' }}</span>
      <b>{{ state().built }} / {{ state().total }}</b>
    </p>
  `,
  styles: `
    :host {
      display: grid;
      gap: 0.3125rem;
    }

    .bar {
      display: flex;
      height: 0.25rem;
      overflow: hidden;
      border-radius: var(--qx-radius-round);
      background: var(--qx-surface-3);
    }

    i {
      flex: 0 1 0;
      transition: flex-grow 400ms var(--qx-ease);
    }

    .built {
      background: var(--qx-data-success);
    }

    .failed {
      background: var(--qx-data-danger);
    }

    .current {
      background: var(--qx-data-info);
      animation: breathe 2s ease-in-out infinite alternate;
    }

    @keyframes breathe {
      from {
        opacity: 0.35;
      }
    }

    p {
      display: flex;
      gap: var(--qx-space-3);
      justify-content: space-between;
      color: var(--qx-text-muted);
      font-size: var(--qx-type-small);
    }

    span {
      overflow: hidden;
      text-overflow: ellipsis;
      white-space: nowrap;
    }

    b {
      flex: none;
      font-weight: 500;
      font-variant-numeric: tabular-nums;
    }
  `,
})
export class SpecProgressComponent {
  readonly state = input.required<ProjectState>();

  /**
   * For assistive technology only. Failed specs do not count: 9 of 14 built gives 64, whether or
   * not 2 have failed.
   */
  protected readonly percent = computed(() =>
    Math.round((this.state().built / this.state().total) * 100),
  );
  /**
   * The state names one current spec at most, so this part is one spec wide or gone.
   */
  protected readonly current = computed(() => (this.state().currentSpec ? 1 : 0));
  /**
   * With 6 of 12 built, none failed and one current, 5 are left. The floor of 0 covers a current
   * spec that is already among the built or failed ones, as a negative flex-grow is not valid CSS.
   */
  protected readonly rest = computed(() => {
    const { total, built, failed } = this.state();
    return Math.max(0, total - built - failed - this.current());
  });
}

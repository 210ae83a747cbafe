/*
 * Draws one `RunAttempt` as a collapsible block with its times, a progress bar and its steps. The
 * figures arrive ready made from `runAttempts`, so the component only formats them and keeps no
 * state. The end time is hidden while the run is `RUNNING`, because `completedAt` comes from the
 * last step that has one and can be set long before the run is over.
 */
import { Component, input } from '@angular/core';

import { StatusBadgeComponent } from '../../../kit/badge/status-badge';
import { IconComponent } from '../../../kit/icon/icon';
import { MomentPipe } from '../../../kit/time/moment';
import { type RunAttempt, lastLog } from './run-attempts';

/** How one run went, step by step. The steps of earlier runs show when they are asked for. */
@Component({
  selector: 'qx-attempt-card',
  imports: [IconComponent, MomentPipe, StatusBadgeComponent],
  template: `
    @let run = attempt();
    <details [open]="open()">
      <summary>
        <qx-icon name="chevron-right" [size]="15" />
        <div>
          <h3>
            {{ run.number === 1 ? 'Initial run' : 'Execution run ' + run.number }}
            <small>Run {{ run.number }}</small>
          </h3>
          <p>
            {{ run.startedAt ? (run.startedAt | moment) : 'Not started' }}
            @if (run.completedAt && run.status !== 'RUNNING') {
              to {{ run.completedAt | moment: 'clock' }}
            }
          </p>
        </div>
        <qx-status-badge [status]="run.status" />
      </summary>
      <div class="progress">
        <span>{{ run.completed }}</span>
        <div class="bar" aria-hidden="true"><div [style.width.%]="run.percent"></div></div>
        <span>{{ run.steps.length }} steps</span>
      </div>
      <ol>
        @for (step of run.steps; track step.id) {
          <li>
            <span class="order">{{ step.order }}</span>
            <div class="what">
              <p>{{ step.stepName }}</p>
              @if (lastLog(step); as line) {
                <p class="log" [title]="line">{{ line }}</p>
              }
            </div>
            <qx-status-badge [status]="step.status" />
          </li>
        }
      </ol>
    </details>
  `,
  styleUrl: './attempt-card.css',
})
export class AttemptCardComponent {
  /**
   * `percent` is used directly as the width of the bar: with 2 of 3 steps done it is 67, and the
   * bar fills 67% of its track.
   */
  readonly attempt = input.required<RunAttempt>();
  /** With its steps in sight. */
  readonly open = input(false);

  protected readonly lastLog = lastLog;
}

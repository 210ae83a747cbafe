import { Component, input } from '@angular/core';

import { StatusBadgeComponent } from '../../../kit/badge/status-badge';
import { MomentPipe } from '../../../kit/time/moment';
import { type RunAttempt, lastLog } from './run-attempts';

/** How one run went, step by step. The steps of earlier runs show when they are asked for. */
@Component({
  selector: 'qx-attempt-card',
  imports: [MomentPipe, StatusBadgeComponent],
  template: `
    @let run = attempt();
    <header>
      <div>
        <h3>
          {{ run.number === 1 ? 'Initial run' : 'Execution run ' + run.number }}
          <small>Run {{ run.number }}</small>
        </h3>
        <p>
          {{ run.startedAt ? (run.startedAt | moment) : 'Not started' }}
          @if (run.completedAt) {
            to {{ run.completedAt | moment: 'clock' }}
          }
        </p>
      </div>
      <qx-status-badge [status]="run.status" />
    </header>
    <details [open]="isLatest()">
      <summary>
        <span>{{ run.completed }}</span>
        <span class="bar" aria-hidden="true"><span [style.width.%]="run.percent"></span></span>
        <span>{{ run.steps.length }} steps</span>
      </summary>
      <ol>
        @for (step of run.steps; track step.id) {
          <li>
            <span class="order">{{ step.order }}</span>
            <div class="what">
              <p>{{ step.stepName }}</p>
              @if (lastLog(step); as line) {
                <p class="log">{{ line }}</p>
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
  readonly attempt = input.required<RunAttempt>();
  readonly isLatest = input(true);

  protected readonly lastLog = lastLog;
}

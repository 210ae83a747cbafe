import { Component } from '@angular/core';

import { SkeletonComponent } from '../../../kit/page/skeleton';

/** Holds the room of a task's page. */
@Component({
  selector: 'qx-task-loading',
  imports: [SkeletonComponent],
  host: { role: 'status', 'aria-label': 'Loading task' },
  template: `
    <qx-skeleton width="22rem" height="1.75rem" />
    <qx-skeleton width="13rem" height="0.875rem" />
    <qx-skeleton height="1.625rem" />
    <div class="qx-card">
      @for (width of [34, 52, 41, 60, 38, 47]; track $index) {
        <qx-skeleton height="0.875rem" [width]="width + '%'" />
      }
    </div>
  `,
  styles: `
    :host,
    .qx-card {
      display: grid;
      gap: var(--qx-space-4);
    }

    qx-skeleton {
      max-width: 100%;
    }
  `,
})
export class TaskLoadingComponent {}

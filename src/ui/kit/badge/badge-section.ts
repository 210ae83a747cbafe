/*
 * Draws sample badges in two rows of data: plain statuses, and two statuses that also have a
 * reason to show.
 */
import { Component } from '@angular/core';

import { StatusBadgeComponent } from './status-badge';

/** Status badges in every tone, for the page that shows the kit. */
@Component({
  selector: 'qx-badge-section',
  imports: [StatusBadgeComponent],
  template: `
    @for (status of statuses; track status) {
      <qx-status-badge [status]="status" />
    }
    @for (status of ['FAILED', 'CANCELLED']; track status) {
      <qx-status-badge [status]="status" [reason]="reason" />
    }
  `,
  styles: `
    :host {
      display: flex;
      flex-wrap: wrap;
      align-items: center;
      gap: var(--qx-space-3);
    }
  `,
})
export class BadgeSectionComponent {
  /**
   * By statusTone these are success, muted, info, warning and danger. EXECUTING stands in none of
   * its lists and gets info as the fallback.
   */
  protected readonly statuses = ['COMPLETED', 'QUEUED', 'EXECUTING', 'PAUSED_SCHEDULE', 'DOWN'];
  /**
   * Has a line break and a long second line, so that the popover is seen with text that wraps.
   */
  protected readonly reason =
    'The build stopped at step 4 of 9.\nnpm run build ended with code 1: src/report.ts(12,7) has no default export.';
}

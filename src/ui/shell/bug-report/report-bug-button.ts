import { Component, inject } from '@angular/core';

import { IconComponent } from '../../kit/icon/icon';
import { LoaderComponent } from '../../kit/small/loader';
import { CurrentRoute } from '../current-route';
import { BugReportService } from './bug-report';

/** A small tab at the edge of the window, reachable over dialogs too. */
@Component({
  selector: 'qx-report-bug-button',
  imports: [IconComponent, LoaderComponent],
  host: { '[class.slim]': 'route.fillsContent()' },
  template: `
    @if (!route.path().startsWith('/support')) {
      <button
        type="button"
        title="Report a bug"
        aria-label="Report a bug"
        [attr.aria-busy]="reports.isBusy()"
        [attr.aria-disabled]="reports.isBusy()"
        (click)="reports.report()"
      >
        @if (reports.isBusy()) {
          <qx-loader decorative tone="current" [size]="14" />
        } @else {
          <qx-icon name="bug" [size]="14" />
        }
      </button>
    }
  `,
  styles: `
    /* In the margin of the screens, where they have nothing of their own. */
    :host {
      position: fixed;
      z-index: var(--qx-z-report-bug);
      top: 50%;
      right: 0;
    }

    button {
      display: grid;
      width: 1.25rem;
      height: 2.25rem;
      place-items: center;
      padding: 0;
      border: 1px solid var(--qx-border-strong);
      border-right: 0;
      border-radius: var(--qx-radius) 0 0 var(--qx-radius);
      background: var(--qx-surface-2);
      color: var(--qx-text-muted);
      cursor: pointer;
      transition:
        width var(--qx-fast) var(--qx-ease),
        color var(--qx-fast);
    }

    /* A screen that fills the window has less of a margin. */
    :host(.slim) button:not(:hover, :focus-visible, [aria-busy='true']) {
      width: 0.5rem;
      color: transparent;
    }

    button:is(:hover, :focus-visible) {
      width: 2rem;
      color: var(--qx-text);
    }
  `,
})
export class ReportBugButtonComponent {
  protected readonly route = inject(CurrentRoute);
  protected readonly reports = inject(BugReportService);
}

/*
 * Shows the button that starts a bug report, with a loader in place of its icon until the service
 * is done. It is left out on paths that begin with '/support'. While a report runs the button is
 * only marked as disabled for assistive technology, so it keeps the focus and still takes clicks,
 * which the service ignores. Where a screen fills the content, the tab shrinks from 11 to 5 pixels
 * and hides its icon, unless it is hovered, focused with the keyboard or busy.
 */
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
          <qx-icon name="bug" [size]="11" />
        }
      </button>
    }
  `,
  styles: `
    /* Between the scroll bar and what a screen shows. */
    :host {
      position: fixed;
      z-index: var(--qx-z-report-bug);
      top: 50%;
      right: 11px;
    }

    button {
      display: grid;
      width: 11px;
      height: 2.25rem;
      place-items: center;
      padding: 0;
      border: 0;
      border-radius: var(--qx-radius) 0 0 var(--qx-radius);
      /* Over what a dialog dims, it is dim too. */
      background: color-mix(in srgb, var(--qx-surface-2) 30%, transparent);
      color: var(--qx-text-muted);
      cursor: pointer;
      transition:
        width var(--qx-fast) var(--qx-ease),
        color var(--qx-fast);
    }

    /* A screen that fills the window has less of a margin. */
    :host(.slim) button:not(:hover, :focus-visible, [aria-busy='true']) {
      width: 5px;
      color: transparent;
    }

    button:is(:hover, :focus-visible) {
      width: 2rem;
      background: var(--qx-surface-3);
      color: var(--qx-text);
    }
  `,
})
export class ReportBugButtonComponent {
  protected readonly route = inject(CurrentRoute);
  /**
   * The busy state is read from the service, so the button also shows a report that something else
   * has started.
   */
  protected readonly reports = inject(BugReportService);
}

/*
 * Shows a notice for each outage that the store lists, with the number of widgets it affects and a
 * way to ask for their data again. Nothing here removes a notice: it goes when the store no longer
 * lists its outage. The error text identifies a notice between updates, so the list should hold
 * each text once.
 */
import { Component, inject } from '@angular/core';
import { RouterLink } from '@angular/router';

import { counted } from '#shared/text/counted';

import { IconComponent } from '../../../kit/icon/icon';
import { DashboardStore } from '../dashboard-store';
import type { Outage } from '../outages';
import { needsConnector } from '../widget-queries';

/** Says below the widgets what keeps several of them from their data. */
@Component({
  selector: 'qx-outage-notices',
  imports: [IconComponent, RouterLink],
  template: `
    @for (outage of store.outages(); track outage.error) {
      <div class="qx-note qx-tone-warning" role="alert">
        <qx-icon name="alert" [size]="16" />
        <p>
          <strong>{{ counted(outage.widgetIds.length, 'widget') }} could not load.</strong>
          {{ outage.error }}
        </p>
        @if (needsConnector(outage)) {
          <a class="qx-button qx-button-small" routerLink="/integrations">Open connectors</a>
        }
        <button type="button" class="qx-button qx-button-small" (click)="retry(outage)">
          Retry
        </button>
      </div>
    }
  `,
  styles: `
    /* Lies over the widgets, so that none of them moves when it comes. */
    :host {
      position: sticky;
      z-index: 2;
      bottom: var(--qx-space-3);
      display: grid;
      gap: var(--qx-space-2);
    }

    div {
      align-items: center;
      border: 1px solid var(--qx-border-strong);
      background: linear-gradient(var(--tint), var(--tint)) var(--qx-bg-elevated);
      box-shadow: var(--qx-shadow-elevated);
    }

    /* The end of the page is in the picture too. */
    :host-context(.qx-snapshot) {
      position: static;
    }

    p {
      flex: 1;
    }
  `,
})
export class OutageNoticesComponent {
  protected readonly store = inject(DashboardStore);
  /**
   * A template reaches only the members of its class, so imported functions have to be fields to
   * be called there.
   */
  protected readonly counted = counted;
  protected readonly needsConnector = needsConnector;

  protected retry({ widgetIds }: Outage): void {
    // Asks again only for the widgets of this outage, not for the whole dashboard, and waits for
    // none of the answers.
    for (const id of widgetIds) this.store.executeWidgetQuery(id);
  }
}

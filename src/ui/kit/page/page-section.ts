import { Component } from '@angular/core';

import { EmptyIllustrationComponent } from './empty-illustration';
import { PageStateComponent } from './page-state';

/** Page states of every kind, for the page that shows the kit. */
@Component({
  selector: 'qx-page-section',
  imports: [EmptyIllustrationComponent, PageStateComponent],
  template: `
    <qx-page-state
      class="qx-card"
      kind="loading"
      title="Loading application logs"
      message="Reading the last 7 days."
    />
    <qx-page-state
      class="qx-card"
      kind="error"
      title="Could not load the dashboards"
      message="The workspace database is busy. Try again in a moment."
      actionLabel="Try again"
      actionIcon="refresh"
    />
    <qx-page-state
      class="qx-card"
      kind="empty"
      title="No dashboards yet"
      message="Put the figures that matter on one page."
      actionLabel="Create Dashboard"
      actionIcon="plus"
      actionLink="/kit?new=1"
    />
    <qx-page-state
      class="qx-card"
      kind="empty"
      icon="search"
      title="Nothing matches your filters"
      actionLabel="Clear filters"
      actionBusyLabel="Filtering…"
      actionIcon="cancel"
      actionDisabled
    />
    <qx-page-state
      class="qx-card"
      kind="partial"
      compact
      title="Showing the last known health status"
      message="Updated 4 minutes ago"
      actionLabel="Retry"
    />
    <qx-page-state
      class="qx-card"
      kind="success"
      compact
      title="No application logs recorded"
      message="Everything runs quietly."
    />
    <div class="qx-card">
      <qx-empty-illustration />
      <qx-empty-illustration scene="search" />
    </div>
  `,
  styles: `
    :host {
      display: grid;
      grid-template-columns: repeat(auto-fit, minmax(min(17rem, 100%), 1fr));
      gap: var(--qx-space-4);
      align-items: start;
    }
  `,
})
export class PageSectionComponent {}

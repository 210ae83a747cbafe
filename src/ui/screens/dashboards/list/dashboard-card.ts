/*
 * Shows one listed dashboard as a card, with its category, day of change, a link by name, and
 * counts derived from the item. The link is taken out of the tab order. The count of
 * sub-dashboards appears only if at least one of them is not listed itself.
 */
import { Component, computed, input } from '@angular/core';
import { RouterLink } from '@angular/router';

import { counted } from '#shared/text/counted';

import { MomentPipe } from '../../../kit/time/moment';
import type { ListedDashboard } from './listed-dashboard';

/** A dashboard of the grid: what it is about, and how much is in it. */
@Component({
  selector: 'qx-dashboard-card',
  imports: [MomentPipe, RouterLink],
  template: `
    @let dashboard = item();
    <header>
      <span>{{ dashboard.category }}</span>
      <time>{{ dashboard.updatedAt | moment: 'day' }}</time>
    </header>
    <a
      class="name"
      tabindex="-1"
      [title]="dashboard.name"
      [routerLink]="['/dashboards', dashboard.id]"
      >{{ dashboard.name }}</a
    >
    <p>{{ dashboard.description }}</p>
    <footer>
      <span>{{ widgets() }}</span>
      <span>{{ sections() }}</span>
      @if (dashboard.hiddenCount > 0) {
        <span [title]="hint()">{{ subDashboards() }}</span>
      }
    </footer>
  `,
  styleUrl: './dashboard-card.css',
})
export class DashboardCardComponent {
  readonly item = input.required<ListedDashboard>();

  protected readonly widgets = computed(() => counted(this.item().widgetCount, 'Widget'));
  protected readonly sections = computed(() => counted(this.item().sectionCount, 'Section'));
  protected readonly subDashboards = computed(() =>
    counted(this.item().hiddenCount, 'sub-dashboard'),
  );
  /**
   * Names all sub-dashboards, while the count beside it covers the hidden ones: with three, one of
   * them listed itself, the card counts two and the hint names three.
   */
  protected readonly hint = computed(() => {
    const names = this.item().subDashboards.map(({ name }) => name);
    return `Opens: ${names.join(', ')}. Edit them from this dashboard's Edit Layout.`;
  });
}

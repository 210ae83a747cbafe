/*
 * Shows the list of dashboards and wires its parts together; the work itself lies in three
 * services. They are provided by the component, so each opening of the screen gets its own set,
 * which ends with it, and the cards and the header share one list. Loading starts on construction.
 */
import { Component, inject } from '@angular/core';

import { AiAvailabilityDirective } from '../../kit/ai/ai-availability';
import { CollectionComponent } from '../../kit/collection/collection-view';
import { FilterChipsComponent } from '../../kit/collection/filter-chips';
import { RefreshButtonComponent } from '../../kit/collection/refresh-button';
import { CardDirective } from '../../kit/collection/templates';
import { IconComponent } from '../../kit/icon/icon';
import { formatShortcutLabel } from '../../kit/keyboard/platform';
import { useScreenKeys } from '../../kit/keyboard/screen-keys';
import { OpenGalleryDirective } from '../../kit/marketplace/open-gallery';
import { PageHeaderComponent } from '../../kit/page/page-header';
import { DashboardCardComponent } from './list/dashboard-card';
import { DashboardListView } from './list/dashboard-list-view';
import { DashboardRowActions } from './list/dashboard-row-actions';
import { NewDashboards } from './list/new-dashboards';

/** The dashboards, and the ways to get new ones. */
@Component({
  selector: 'qx-dashboards',
  imports: [
    AiAvailabilityDirective,
    CardDirective,
    CollectionComponent,
    DashboardCardComponent,
    FilterChipsComponent,
    IconComponent,
    OpenGalleryDirective,
    PageHeaderComponent,
    RefreshButtonComponent,
  ],
  providers: [DashboardListView, DashboardRowActions, NewDashboards],
  templateUrl: './dashboards.html',
  styleUrl: './dashboards.css',
})
export default class DashboardsComponent {
  protected readonly view = inject(DashboardListView);
  protected readonly actions = inject(DashboardRowActions);
  protected readonly additions = inject(NewDashboards);

  /**
   * Made from the same combination that the constructor binds. Change both together, or the label
   * names a key that does nothing.
   */
  protected readonly newKeys = formatShortcutLabel('mod+N');

  constructor() {
    // Neither promise is awaited: a key handler and a constructor have nobody to hand it to, and
    // the screen can render before the list is there.
    useScreenKeys({ 'mod+n': () => void this.additions.create() });
    void this.view.refresh();
  }
}

/*
 * Puts together the apps screen: it wires the view, the actions and the ways to add apps to the
 * template, and decides when the list is read. The view, the actions and the additions are
 * provided by the component, so they live and end with this screen, while the stores behind them
 * come from further out. Loading starts in the constructor and is repeated when a sync has brought
 * in apps.
 */
import { Component, DestroyRef, inject } from '@angular/core';
import { Router, RouterLink } from '@angular/router';

import { RunsButtonComponent } from '../../kit/activity/history/runs-button';
import { AiAvailabilityDirective } from '../../kit/ai/ai-availability';
import { StatusBadgeComponent } from '../../kit/badge/status-badge';
import { CollectionComponent } from '../../kit/collection/collection-view';
import { FilterChipsComponent } from '../../kit/collection/filter-chips';
import { RefreshButtonComponent } from '../../kit/collection/refresh-button';
import { CardDirective, ColumnDirective } from '../../kit/collection/templates';
import { IconComponent } from '../../kit/icon/icon';
import { IconButtonComponent } from '../../kit/icon/icon-button';
import { formatShortcutLabel } from '../../kit/keyboard/platform';
import { useScreenKeys } from '../../kit/keyboard/screen-keys';
import { OpenGalleryDirective } from '../../kit/marketplace/open-gallery';
import { ActionMenuComponent } from '../../kit/menu/action-menu';
import type { ActionMenuItem } from '../../kit/menu/menu-entries';
import { PageHeaderComponent } from '../../kit/page/page-header';
import { MomentPipe } from '../../kit/time/moment';
import { AppStore } from '../../services/app-store';
import { SyncRefreshService } from '../../services/sync-refresh';
import { AppActions } from './list/app-actions';
import { AppAvatarComponent } from './list/app-avatar';
import { AppCardComponent } from './list/app-card';
import { AppListView } from './list/app-list-view';
import { refreshRunStats } from './list/refresh-run-stats';
import { NewApps } from './list/new-apps';
import { RunButtonComponent } from './list/run-button';

/** What is wanted now and then. */
const MORE_ITEMS: readonly ActionMenuItem[] = [
  { id: '/apps/templates', label: 'Templates', icon: 'document' },
  { id: '/apps/categories', label: 'Manage Categories', icon: 'folder' },
];

/** The apps, and the ways to get new ones. */
@Component({
  selector: 'qx-apps',
  imports: [
    ActionMenuComponent,
    AiAvailabilityDirective,
    AppAvatarComponent,
    AppCardComponent,
    CardDirective,
    CollectionComponent,
    ColumnDirective,
    FilterChipsComponent,
    IconButtonComponent,
    IconComponent,
    MomentPipe,
    OpenGalleryDirective,
    PageHeaderComponent,
    RefreshButtonComponent,
    RouterLink,
    RunButtonComponent,
    RunsButtonComponent,
    StatusBadgeComponent,
  ],
  providers: [AppActions, AppListView, NewApps],
  templateUrl: './apps.html',
  styleUrl: './apps.css',
})
export default class AppsComponent {
  /**
   * Protected, as are the members below, so that the template can use them while other classes
   * cannot.
   */
  protected readonly view = inject(AppListView);
  protected readonly actions = inject(AppActions);
  protected readonly additions = inject(NewApps);
  protected readonly store = inject(AppStore);
  protected readonly router = inject(Router);

  /**
   * The ids are paths of screens, such as /apps/categories, so they have to change along with the
   * routes.
   */
  protected readonly moreItems = MORE_ITEMS;
  /**
   * Only the label of the shortcut. The key itself is bound in the constructor, and the two must
   * name the same combination.
   */
  protected readonly newKeys = formatShortcutLabel('mod+N');

  /**
   * The helpers called here belong in the constructor, where inject() is allowed; called later, it
   * would throw.
   */
  constructor() {
    useScreenKeys({ 'mod+n': () => void this.additions.create() });
    // Void drops the promise, as neither the constructor nor the sync listener waits for it.
    const refresh = () => void this.view.refresh();
    // The DestroyRef ties the listener to this screen, so that it does not refresh a view that is
    // gone.
    inject(SyncRefreshService).whenApplied(['apps'], refresh, inject(DestroyRef));
    refreshRunStats();
    // The first load, which does not depend on any sync taking place.
    refresh();
  }
}

/*
 * Composes the start page from smaller panels, cards and links. Constructing the component starts
 * the load of the view, which it provides itself, so the panels nested in it share that one
 * instance. The metrics store is the second source: the cards and workspace links are derived from
 * its signals and follow them without further calls.
 */
import { Component, computed, inject } from '@angular/core';
import { RouterLink } from '@angular/router';

import { counted } from '#shared/text/counted';

import { IconComponent } from '../../kit/icon/icon';
import { PageHeaderComponent } from '../../kit/page/page-header';
import { PageStateComponent } from '../../kit/page/page-state';
import { SkeletonComponent } from '../../kit/page/skeleton';
import { prefetchScreen } from '../../shell/sidebar/prefetch';
import { MetricsStore } from '../../shell/status/metrics-store';
import { ContinueWorkingComponent } from './continue-working-panel';
import { GettingStartedProgressComponent } from './getting-started-progress';
import { HomeView } from './home-view';
import { primaryIntents } from './intents';
import { RecentActivityComponent } from './recent-activity';
import { StatCardComponent } from './stat-card';
import { statsOf, workspaceLinksOf } from './stats';
import { HomeHealthComponent } from './system-health';

/** Where the user starts: what can be done, what needs them, and what happened lately. */
@Component({
  selector: 'qx-home',
  imports: [
    ContinueWorkingComponent,
    GettingStartedProgressComponent,
    HomeHealthComponent,
    IconComponent,
    PageHeaderComponent,
    PageStateComponent,
    RecentActivityComponent,
    RouterLink,
    SkeletonComponent,
    StatCardComponent,
  ],
  providers: [HomeView],
  templateUrl: './home.html',
  styleUrl: './home.css',
})
export default class HomeComponent {
  protected readonly view = inject(HomeView);
  private readonly metrics = inject(MetricsStore);

  protected readonly counted = counted;
  protected readonly primaryIntents = primaryIntents;
  /**
   * Eight empty slots, one for each card that `statsOf` returns, so change both together.
   */
  protected readonly skeletonCards = Array.from({ length: 8 });

  /**
   * Stays empty until the dashboard figures exist. The success rate comes from a separate signal
   * and counts as 0 while that one has no value.
   */
  protected readonly stats = computed(() => {
    const counts = this.metrics.dashboard();
    return counts && statsOf(counts, this.metrics.system()?.buildSuccessRate ?? 0);
  });
  protected readonly workspaceLinks = computed(() => {
    const counts = this.metrics.dashboard();
    return counts ? workspaceLinksOf(counts) : [];
  });

  constructor() {
    // A constructor can't await, so `void` marks the promise as deliberately left running.
    void this.view.loadHome();
  }

  protected prefetchAnalytics(): void {
    prefetchScreen('/analytics');
  }
}

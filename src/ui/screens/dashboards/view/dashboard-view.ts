/*
 * Loads the dashboard that the address names, shows its sections and widgets, and carries out what
 * the user asks of them. The store holds the dashboard, its data and the filter values; this
 * component keeps only what concerns the page, such as collapsed sections and the way back.
 * Filters travel both ways: the address sets them on opening, and afterwards their changes are
 * written into it. A flag keeps the second way shut until loading is over, as half-loaded values
 * would otherwise overwrite the link.
 */
import { Dialog } from '@angular/cdk/dialog';
import { NgTemplateOutlet } from '@angular/common';
import {
  DOCUMENT,
  Component,
  DestroyRef,
  computed,
  effect,
  inject,
  input,
  signal,
  untracked,
} from '@angular/core';
import { Title } from '@angular/platform-browser';
import { ActivatedRoute, Router, RouterLink } from '@angular/router';

import type { DashboardWidget } from '#shared/dashboards/definition';
import type { GlobalFilterValues } from '#shared/dashboards/filters';
import { isRecord, valueText } from '#shared/dashboards/record-value';
import { counted } from '#shared/text/counted';

import { openDialog } from '../../../kit/dialog/open-dialog';
import { IconComponent } from '../../../kit/icon/icon';
import { escapeLeadsTo } from '../../../kit/keyboard/escape-leads-to';
import { ActionMenuComponent } from '../../../kit/menu/action-menu';
import type { ActionMenuItem } from '../../../kit/menu/menu-entries';
import { PageStateComponent } from '../../../kit/page/page-state';
import { SelectComponent } from '../../../kit/select/select';
import { ToastService } from '../../../services/toast';
import { DashboardStore } from '../dashboard-store';
import {
  filterValuesFromAddress,
  filterValuesToQueryParams,
  filterValuesToQueryString,
} from '../filter-address';
import { AutoRefresh } from './auto-refresh';
import { DashboardExport } from './dashboard-export';
import { ExpandedWidgetComponent } from './expanded-widget';
import { DashboardFilterBarComponent } from './filter-bar';
import { OutOfViewDirective } from './out-of-view';
import { OutageNoticesComponent } from './outage-notices';
import { sectionsOf } from './sections';
import { type DrillThrough, WidgetActions } from './widget-actions';
import { type WidgetActionEvent, WidgetHostComponent } from './widget-host';

/** One dashboard with its data, to read and to work with. */
@Component({
  selector: 'qx-dashboard-view',
  imports: [
    ActionMenuComponent,
    DashboardFilterBarComponent,
    IconComponent,
    NgTemplateOutlet,
    OutOfViewDirective,
    OutageNoticesComponent,
    PageStateComponent,
    RouterLink,
    SelectComponent,
    WidgetHostComponent,
  ],
  providers: [AutoRefresh, DashboardExport, WidgetActions],
  templateUrl: './dashboard-view.html',
  styleUrl: './dashboard-view.css',
})
export default class DashboardViewComponent {
  /** From the address. */
  readonly id = input.required<string>();

  protected readonly counted = counted;
  protected readonly store = inject(DashboardStore);
  protected readonly autoRefresh = inject(AutoRefresh);
  private readonly actions = inject(WidgetActions);
  private readonly exports = inject(DashboardExport);
  private readonly route = inject(ActivatedRoute);
  private readonly router = inject(Router);
  private readonly dialog = inject(Dialog);
  private readonly toasts = inject(ToastService);
  private readonly document = inject(DOCUMENT);

  /**
   * Read once, as a window opened on its own stays so; it has no Escape to the list and no entry
   * to open a further window.
   */
  protected readonly isStandalone = location.hash.includes('standalone=1');
  /** The first load is over. Until then, the window may still hold what another visit has shown. */
  private readonly hasOpened = signal(false);
  /** The address follows the filters, but not while they come from it. */
  private readonly linkSyncReady = signal(false);
  /**
   * The dashboard that a drill-through came from; undefined after any other arrival.
   */
  private readonly origin = signal<DrillThrough['drillOrigin']>(undefined);
  private readonly collapsed = signal<ReadonlySet<string>>(new Set());

  /**
   * Before the first load is over, a dashboard left in the store is shown only if it has the
   * wanted id. This avoids a glimpse of another board.
   */
  protected readonly dashboard = computed(() => {
    const active = this.store.activeDashboard();
    return this.hasOpened() || active?.id === this.id() ? active : undefined;
  });
  protected readonly isLoading = computed(() => !this.hasOpened() || this.store.loading());
  /**
   * The place the user came from goes first. Otherwise a single parent is taken; with several,
   * none can be preferred, and the way back leads to the list.
   */
  protected readonly parent = computed(() => {
    const parents = this.dashboard()?.parentDashboards ?? [];
    return this.origin() ?? (parents.length === 1 ? parents[0] : undefined);
  });
  protected readonly backAddress = computed(() => {
    const parent = this.parent();
    return parent ? ['/dashboards', parent.id] : ['/dashboards'];
  });
  protected readonly backLabel = computed(() => `Back to ${this.parent()?.name ?? 'Dashboards'}`);
  /**
   * Options written in the definition win; only a filter without any gets those that the store has
   * gathered for its key.
   */
  protected readonly filters = computed(() =>
    (this.dashboard()?.globalFilters ?? []).map((filter) =>
      filter.options.length > 0
        ? filter
        : { ...filter, options: this.store.filterOptions().get(filter.key) ?? [] },
    ),
  );
  private readonly filtersOutOfView = signal(false);
  protected readonly isFilterPanelOpen = signal(false);
  /** The header offers the filters while those above the widgets are scrolled away. */
  protected readonly hasFilterPanel = computed(
    () => this.filters().length > 0 && (this.filtersOutOfView() || this.isFilterPanelOpen()),
  );
  /**
   * Ranges are records and count once if any part of them is filled in.
   */
  protected readonly activeFilterCount = computed(
    () => Object.values(this.store.globalFilterValues()).filter(isActive).length,
  );
  protected readonly sections = computed(() => {
    const dashboard = this.dashboard();
    return dashboard ? sectionsOf(dashboard) : [];
  });
  protected readonly menu = computed<readonly ActionMenuItem[]>(() => [
    ...(this.isStandalone
      ? []
      : [{ id: 'window', label: 'Open in window', icon: 'external' } as const]),
    { id: 'present', label: 'Present full screen', icon: 'monitor' },
    {
      id: 'pdf',
      label: 'Export as PDF',
      icon: 'file-text',
      startsGroup: true,
      disabled: this.exports.exporting(),
    },
    {
      id: 'png',
      label: 'Export as image (PNG)',
      icon: 'image',
      disabled: this.exports.exporting(),
    },
  ]);

  constructor() {
    const title = inject(Title);
    // Escape closes the filter panel first and leads nowhere that time; the next press goes back.
    // A standalone window has nowhere to go.
    escapeLeadsTo(() => {
      if (this.isFilterPanelOpen()) this.isFilterPanelOpen.set(false);
      else if (!this.isStandalone) return this.backAddress().join('/');
      return undefined;
    });
    // Runs for each new id, since the router keeps the component when only the id changes. Opening
    // is untracked, or signals read on the way would load the dashboard again.
    effect(() => {
      const id = this.id();
      untracked(() => void this.open(id));
    });
    inject(DestroyRef).onDestroy(() => this.store.leave());
    effect(() => {
      const name = this.dashboard()?.name;
      if (name) title.setTitle(name);
    });
    // Runs for changed filters and also when the flag turns true, so the values that hold after
    // loading reach the address too.
    effect(() => {
      const dashboard = this.dashboard();
      const values = this.store.globalFilterValues();
      if (!dashboard || !this.linkSyncReady()) return;
      const queryParams = filterValuesToQueryParams(dashboard.globalFilters, values);
      untracked(() => this.keepInAddress(queryParams));
    });
  }

  protected isCollapsed(sectionId: string): boolean {
    return this.collapsed().has(sectionId);
  }

  protected toggleSectionCollapse(sectionId: string): void {
    // Works on a copy, because a signal given the same set again would notify nobody. delete tells
    // whether the id was there: if not, the section was open and is now added.
    const others = new Set(this.collapsed());
    if (!others.delete(sectionId)) others.add(sectionId);
    this.collapsed.set(others);
  }

  /**
   * Closed when the filters come back into view, or the same filters would be offered twice.
   */
  protected noteFilters(outOfView: boolean): void {
    this.filtersOutOfView.set(outOfView);
    if (!outOfView) this.isFilterPanelOpen.set(false);
  }

  protected handleFilterChange(values: GlobalFilterValues): void {
    // Whoever has searched wants to see what was found.
    if (this.dashboard()?.filterMode === 'manual') this.isFilterPanelOpen.set(false);
    this.store.setGlobalFilters(values);
  }

  /** Filters without a default let everything pass again. */
  protected handleFilterReset(): void {
    // Passes on only the filters that differ from their default. With a default of “30d”, a period
    // of “7d” is set back and one of “30d” left out. The comparison is by JSON, so lists and
    // ranges count by content and not by identity.
    const values = this.store.globalFilterValues();
    const defaults = this.filters()
      .map(({ key, defaultValue = '' }) => [key, defaultValue] as const)
      .filter(([key, value]) => JSON.stringify(values[key] ?? '') !== JSON.stringify(value));
    this.store.setGlobalFilters(Object.fromEntries(defaults));
  }

  protected handleWidgetAction(event: WidgetActionEvent, { id }: DashboardWidget): void {
    void this.actions.run(event, id);
  }

  protected allow({ id }: DashboardWidget): void {
    void this.toasts.orTell('That did not work', () => this.store.allowWidget(id));
  }

  protected expand({ id, title }: DashboardWidget): void {
    // The expanded widget lives in a dialog, so it gets its way to run actions passed in rather
    // than through an output of this page.
    const run = (event: WidgetActionEvent) => this.actions.run(event, id);
    const config = { data: { widgetId: id, run }, ariaLabel: title };
    void openDialog(this.dialog, ExpandedWidgetComponent, config);
  }

  /**
   * Exports report their own failures; the other entries have theirs told here. Whatever is
   * neither an export nor “present” opens the window.
   */
  protected async choose(entry: string): Promise<void> {
    if (entry === 'pdf' || entry === 'png') {
      return this.exports.exportAs(entry, this.dashboard()?.name || 'Dashboard');
    }
    await this.toasts.orTell('That did not work', async () => {
      if (entry === 'present') await this.document.documentElement.requestFullscreen();
      else await this.openInWindow();
    });
  }

  private async openInWindow(): Promise<void> {
    const values = this.store.globalFilterValues();
    // The filters go along in the query, so the new window starts with the same selection.
    const query = filterValuesToQueryString(this.filters(), values);
    await this.store.openInWindow(this.id(), query);
  }

  private async open(id: string): Promise<void> {
    // The effect may run during the navigation or just after it, so the state is looked for in
    // both places.
    const arrival = this.router.currentNavigation() ?? this.router.lastSuccessfulNavigation();
    const { drillFilters, drillOrigin }: DrillThrough = arrival?.extras.state ?? {};
    // A dashboard that drills into itself gets no link back to itself.
    this.origin.set(drillOrigin?.id === id ? undefined : drillOrigin);
    // Shut before the load starts, so values of the previous dashboard are not written under the
    // new address.
    this.linkSyncReady.set(false);
    const ofAddress = filterValuesFromAddress(this.route.snapshot.queryParams);
    // Values handed over by a drill-through win over those in the address.
    const dashboard = await this.store.loadDashboard(id, { ...ofAddress, ...drillFilters });
    // The user may have gone on to another dashboard.
    if (id !== this.id() || this.store.loading()) return;
    this.hasOpened.set(true);
    // Set only for the dashboard that is still wanted; a load that was overtaken has returned
    // before this.
    this.linkSyncReady.set(true);
    // Also ends the timer of the previous dashboard: without an interval, or without a dashboard,
    // it becomes 0.
    this.autoRefresh.setInterval(dashboard?.refreshInterval ?? 0);
  }

  private keepInAddress(queryParams: Record<string, string | readonly string[] | null>): void {
    // Whoever is on the way to another page shall arrive there.
    if (this.router.currentNavigation()) return;
    // Merging keeps parameters that are not filters, and null removes one. The entry in the
    // history is replaced, so Back leaves the page instead of undoing filters one by one. The
    // state is passed on, or the origin of a drill-through would be lost with the first change.
    void this.router.navigate([], {
      relativeTo: this.route,
      queryParams,
      queryParamsHandling: 'merge',
      replaceUrl: true,
      state: this.router.lastSuccessfulNavigation()?.extras.state,
    });
  }
}

/** A filter without a value lets everything pass. */
const isActive = (value: unknown): boolean =>
  isRecord(value) ? Object.values(value).some(isActive) : valueText(value) !== '';

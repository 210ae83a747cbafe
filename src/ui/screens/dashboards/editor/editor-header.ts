/*
 * Prepares the values for the header of the editor: choices for category and refresh, the filters
 * without effect, the listing and the sub-dashboards. They are computed from the draft in
 * OpenDashboard, so an edit or a load brings them up to date. set() and rename() write to that
 * same draft, while adding a section and opening a sub-dashboard are passed to the parent as
 * outputs.
 */
import { Component, computed, inject, input, output } from '@angular/core';

import { DASHBOARD_CATEGORIES } from '#shared/dashboards/definition';
import type { DashboardLink } from '#shared/records/dashboard';

import { AiAvailabilityDirective } from '../../../kit/ai/ai-availability';
import { IconComponent } from '../../../kit/icon/icon';
import { IconButtonComponent } from '../../../kit/icon/icon-button';
import { formatShortcutLabel } from '../../../kit/keyboard/platform';
import { ActionMenuComponent } from '../../../kit/menu/action-menu';
import type { ActionMenuItem } from '../../../kit/menu/menu-entries';
import { RecordHeaderComponent } from '../../../kit/page/record-header';
import { SelectComponent } from '../../../kit/select/select';
import { DashboardStore } from '../dashboard-store';
import { isFilterInUse } from '../widget-uses-filter';
import { DashboardActions } from './dashboard-actions';
import type { DashboardDraft } from './layout-edits';
import { DashboardSaving } from './dashboard-saving';
import { OpenDashboard } from './open-dashboard';

/** In seconds. */
const REFRESH_INTERVALS = [
  { value: 0, label: 'Manual' },
  { value: 30, label: '30s' },
  { value: 60, label: '1 min' },
  { value: 300, label: '5 min' },
  { value: 900, label: '15 min' },
  { value: 3600, label: '1 hour' },
];

/** What holds for the dashboard as a whole, and what can be done with it. */
@Component({
  selector: 'qx-dashboard-editor-header',
  imports: [
    ActionMenuComponent,
    AiAvailabilityDirective,
    IconButtonComponent,
    IconComponent,
    RecordHeaderComponent,
    SelectComponent,
  ],
  templateUrl: './editor-header.html',
  styleUrl: './editor-header.css',
})
export class DashboardEditorHeaderComponent {
  protected readonly open = inject(OpenDashboard);
  protected readonly actions = inject(DashboardActions);
  protected readonly saving = inject(DashboardSaving);
  private readonly store = inject(DashboardStore);

  /** The dashboard from whose editor the user came. */
  readonly parent = input<DashboardLink>();
  readonly exitAddress = input.required<string>();
  readonly save = output();
  readonly addSection = output();
  readonly openSubDashboard = output<string>();

  /**
   * Just the label. The key itself is bound as mod+s in DashboardEditorComponent, so the two have
   * to change together.
   */
  protected readonly saveKeys = formatShortcutLabel('mod+S');
  protected readonly categories = computed(() => {
    const category = this.open.dashboard()?.category ?? '';
    // The dashboard's own category may be missing from the usual ones and must still be on offer.
    // The set drops it if it is there already, and filter(Boolean) drops the empty text of a
    // dashboard without one.
    const all = new Set<string>([...DASHBOARD_CATEGORIES, category]);
    return [...all].filter(Boolean).map((name) => ({ value: name, label: name }));
  });
  protected readonly intervals = computed(() => {
    const value = this.open.dashboard()?.refreshInterval ?? 0;
    // An unusual interval stays selectable: 45 adds an entry 45s at the end, 300 leaves the list
    // as it is, and none at all counts as 0, Manual.
    const isUsual = REFRESH_INTERVALS.some((interval) => interval.value === value);
    return isUsual ? REFRESH_INTERVALS : [...REFRESH_INTERVALS, { value, label: `${value}s` }];
  });
  /** Whoever sets them sees no figure change. */
  protected readonly idleFilters = computed(() => {
    const { globalFilters = [], widgets = [] } = this.open.dashboard() ?? {};
    const states = this.store.widgetStates();
    return globalFilters
      .filter(({ key }) => !isFilterInUse(key, widgets, states))
      .map(({ label }) => label)
      .join(', ');
  });
  protected readonly isListed = computed(() => {
    const { showInDashboardList, isDrillThroughTarget } = this.open.dashboard() ?? {};
    // An explicit choice, even false, goes first. Without one a drill-through target is off the
    // list and another dashboard is on it.
    return showInDashboardList ?? !isDrillThroughTarget;
  });
  protected readonly listHint = computed(() => {
    const { showInDashboardList, isDrillThroughTarget } = this.open.dashboard() ?? {};
    // The first text explains a default, so it gives way once a choice was made, whichever it is.
    return isDrillThroughTarget && showInDashboardList === undefined
      ? 'Off by default: another dashboard drills through into this one. Turn on to also list it on the main Dashboards page.'
      : 'Whether this dashboard appears as its own card on the main Dashboards page.';
  });
  protected readonly subDashboards = computed((): readonly ActionMenuItem[] =>
    (this.open.dashboard()?.subDashboards ?? []).map(({ id, name }) => ({
      id,
      label: name,
      icon: 'edit',
      hint: 'Opened by drilling in from this dashboard',
    })),
  );

  protected set(changes: Partial<DashboardDraft>): void {
    // The assignment is shallow: a nested value is replaced as a whole. With void the callback
    // returns nothing, which is the rule for an Immer recipe that alters its draft.
    this.open.edit((draft) => void Object.assign(draft, changes));
  }

  protected rename(name: string): void {
    this.open.edit((draft) => void (draft.name = name));
  }
}

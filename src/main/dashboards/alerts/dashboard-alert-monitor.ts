/*
 * Evaluates the watched widgets of the stored dashboards at intervals and notifies when one turns
 * critical or recovers. `check` goes through the dashboards one by one, and `#evaluate` queries
 * each watched widget, compares its state with the one in the settings, and sends a message if it
 * differs. The settings are the only memory between checks, so a restart loses nothing. Failures
 * are logged rather than thrown, and a widget that fails does not stop the others.
 */
import { setImmediate as nextTurn } from 'node:timers/promises';

import type {
  Aggregation,
  DashboardDefinition,
  DashboardWidget,
  WidgetQuery,
} from '#shared/dashboards/definition';
import { applyDashboardFilters, type GlobalFilterValues } from '#shared/dashboards/filters';
import type { ScalarResult } from '#shared/dashboards/query-result';
import { isBlank, recordsOf } from '#shared/dashboards/record-value';
import { matchThreshold } from '#shared/dashboards/threshold';
import { messageOf } from '#shared/errors';

import { createLogger } from '../../core/logger';
import { dashboardRepo } from '../../database/repos/dashboard-repo';
import { settingsRepo } from '../../database/repos/settings-repo';
import { notificationService } from '../../notifications/notification-service';
import { dashboardQueryEngine } from '../queries/query-engine';
import { type AlertTransition, alertChannels, alertMessage } from './alert-message';

const CHECK_INTERVAL_MS = 5 * 60_000;
/**
 * The interval counts from `start` too, so checks fall due after 1, 5, 10 and 15 minutes.
 */
const FIRST_CHECK_DELAY_MS = 60_000;

const WATCHED_TYPES = ['kpi', 'gauge', 'progress'];
const COUNTING: readonly Aggregation[] = ['count', 'count_distinct', 'sum'];

/** The last state of each watched widget is stored: much can happen while Orvane is closed. */
const STATE = 'dashboards.alertState.';
const stateKey = (dashboardId: string, widgetId: string) => `${STATE}${dashboardId}:${widgetId}`;

const log = createLogger('dashboard-alerts');

/**
 * Tells the user when the value of a watched widget becomes critical, and when it recovers, whether or
 * not its dashboard is open. What is critical already at the first check of a widget is no news.
 */
export class DashboardAlertMonitor {
  #timers: readonly NodeJS.Timeout[] = [];
  #isChecking = false;

  start(): void {
    // A second `start` would otherwise replace the list and leave the first timers running beyond
    // the reach of `stop`.
    if (this.#timers.length > 0) return;
    const check = () => void this.check();
    // `unref` keeps these timers from holding the process open by themselves.
    this.#timers = [
      setTimeout(check, FIRST_CHECK_DELAY_MS).unref(),
      setInterval(check, CHECK_INTERVAL_MS).unref(),
    ];
  }

  stop(): void {
    // Node lets `clearTimeout` end intervals as well. A check that is already running goes on to
    // its end.
    for (const timer of this.#timers) clearTimeout(timer);
    this.#timers = [];
  }

  /** Looks at all watched widgets, and answers what has changed. */
  async check(): Promise<AlertTransition[]> {
    // Two checks at once could both read the old state of a widget and both send the same message.
    if (this.#isChecking) return [];
    this.#isChecking = true;
    const transitions: AlertTransition[] = [];
    const watched = new Set<string>();
    try {
      for (const id of dashboardRepo.watchedIds()) {
        const dashboard = dashboardRepo.definition(id);
        const filterValues = defaultsOf(dashboard?.globalFilters ?? []);
        for (const widget of dashboard?.widgets.filter(isWatched) ?? []) {
          // Noted before the evaluation, so a widget whose query fails still keeps its stored
          // state.
          watched.add(stateKey(id, widget.id));
          // The loop runs only for an existing dashboard; the test of `dashboard` here is for the
          // type checker.
          const transition = dashboard && (await this.#evaluate(dashboard, widget, filterValues));
          if (transition) transitions.push(transition);
        }
        // Windows come first: a long list of dashboards is read in pieces.
        await nextTurn();
      }
      // Forgets widgets that are gone or no longer watched, so one that is watched again starts
      // silently. An error in the loop above skips this step; otherwise an incomplete set would
      // erase valid states.
      for (const key of settingsRepo.keysStartingWith(STATE)) {
        if (!watched.has(key)) settingsRepo.remove(key);
      }
    } catch (error) {
      log.warn('Dashboard alert check failed', { error: messageOf(error) });
    } finally {
      this.#isChecking = false;
    }
    return transitions;
  }

  async #evaluate(
    dashboard: DashboardDefinition,
    widget: DashboardWidget,
    globalFilterValues: GlobalFilterValues,
  ): Promise<AlertTransition | undefined> {
    const { dataSource, query, type, filterBindings, displayOptions } = widget;
    try {
      // Nobody has the dashboard open, so its default filter values stand in for a user's choice.
      const result = await dashboardQueryEngine.executeWidgetQuery(
        dataSource,
        applyDashboardFilters(query, filterBindings, globalFilterValues, dashboard.globalFilters),
        type,
        { globalFilterValues, dashboardId: dashboard.id },
      );
      // Returns before the stored state is touched. A maximum over no records after a critical 200
      // is therefore no recovery, and the next real value is still compared with "critical".
      if (result.type !== 'scalar' || hasNoValue(result, query)) return undefined;
      const rule = matchThreshold(result.value, displayOptions.thresholds);
      // Any other variant, such as a warning, counts as normal, as does a value that matches no
      // threshold.
      const state = rule?.statusVariant === 'danger' ? 'critical' : 'normal';
      const key = stateKey(dashboard.id, widget.id);
      const before = settingsRepo.get(key);
      if (before === state) return undefined;
      // Stored before the message goes out, so a dispatch that fails is logged and not repeated at
      // the next check.
      settingsRepo.set(key, state);
      // Nothing was stored yet: this first check only sets the state to compare with.
      if (before === undefined) return undefined;
      const transition = { dashboard, widget, state, value: result.value, rule } as const;
      await notificationService.dispatch(alertChannels(widget), alertMessage(transition));
      log.info('Dashboard alert sent', { dashboard: dashboard.name, widget: widget.title, state });
      return transition;
    } catch (error) {
      log.warn('Dashboard alert widget could not be evaluated', {
        dashboard: dashboard.name,
        widget: widget.title,
        error: messageOf(error),
      });
      return undefined;
    }
  }
}

/**
 * The helpers below are not yet initialised here. That works because constructing the monitor
 * calls none of them; they are first needed in `check`.
 */
export const dashboardAlertMonitor = new DashboardAlertMonitor();

/**
 * Without a danger threshold the state could never be critical, so such a widget is not even
 * queried.
 */
const isWatched = ({ type, displayOptions: { alert, thresholds } }: DashboardWidget): boolean =>
  WATCHED_TYPES.includes(type) &&
  alert?.enabled === true &&
  recordsOf(thresholds).some(({ statusVariant }) => statusVariant === 'danger');

/** Without records, a count is really 0; an average or an extreme only looks like it. */
const hasNoValue = (
  { value, metadata }: ScalarResult,
  { metricFields, calculatedFormulas }: WidgetQuery,
): boolean =>
  isBlank(value) ||
  (metadata.totalRecords === 0 &&
    calculatedFormulas.length === 0 &&
    !COUNTING.includes(metricFields[0]?.aggregation || 'sum'));

/** The values that a dashboard opens with. */
const defaultsOf = (filters: DashboardDefinition['globalFilters']): GlobalFilterValues =>
  Object.fromEntries(
    filters
      .filter(({ defaultValue }) => !isBlank(defaultValue))
      .map(({ key, defaultValue }) => [key, defaultValue]),
  );

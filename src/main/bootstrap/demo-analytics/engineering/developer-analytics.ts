/*
 * Defines a dashboard on the work of developers, drawn from daily activity and from tasks. The
 * statements are put together when the module loads and hold placeholders for the developer and
 * the period, so the same text serves every choice. Most of them return plain rows, which the
 * metrics and dimensions of the widget then aggregate; a few aggregate in SQL, where a ratio or an
 * order by total is needed. The shared conditions must stand above the widgets that use them,
 * while the dashboard function reads the widgets only when it is called.
 */
import type { DashboardDefinition } from '#shared/dashboards/definition';

import { crossFilter } from '../demo-dashboard-kit/actions';
import { dashboard, type WidgetSpec } from '../demo-dashboard-kit/dashboard';
import { periodFilter } from '../demo-dashboard-kit/filters';
import { col, DEC1, INT, PCT, unit } from '../demo-dashboard-kit/formats';
import { d, f, m } from '../demo-dashboard-kit/query';
import { inPeriod, matches, sql } from '../demo-dashboard-kit/sources';
import { DEV, developerFilter, DEVELOPER_ANALYTICS_ID } from './scope';

/**
 * Holds the table and its WHERE together, so a statement can add only what may follow a condition,
 * such as ORDER BY.
 */
const ACTIVITY = `dev_activity WHERE ${inPeriod('day')} AND ${matches('member', 'developer')}`;
/**
 * For statements on `dev_tasks` alone: `status` has no table prefix and would be ambiguous in a
 * join with `sprints`, which has such a column too.
 */
const DELIVERED = `status = 'Done' AND ${inPeriod('completed_at')} AND ${DEV}`;

/** What each developer delivers, and how they spend their time. */
export const developerAnalyticsDashboard = (): DashboardDefinition =>
  dashboard(
    {
      id: DEVELOPER_ANALYTICS_ID,
      name: 'Developer Performance Analytics',
      description:
        'Per-developer throughput, cycle time, focus time and code activity — reached from Engineering Delivery or opened directly.',
      category: 'Projects & Tasks',
      tags: ['sample', 'engineering', 'analytics', 'sql'],
      filters: [developerFilter(), periodFilter('90d')],
      showInDashboardList: true,
    },
    [
      [activity],
      [weeklyCommits, focusRatio],
      [pointsPerSprint, cycleTime],
      [scorecard, hours],
      [components, workTypes],
    ],
  );

/**
 * The changed lines are added up in the statement because a metric names a single field. The
 * totals over the rows are left to the metrics.
 */
const activity: WidgetSpec = {
  id: 'da-activity',
  type: 'kpi_grid',
  title: 'Engineering activity',
  subtitle: 'Totals for the selected developer and period',
  w: 12,
  h: 2,
  source: sql(`
    SELECT commits, prs_merged, reviews, hours_logged, focus_hours,
      lines_added + lines_removed AS lines_changed
    FROM ${ACTIVITY}`),
  query: {
    metricFields: [
      m('commits', 'sum', 'Commits'),
      m('prs_merged', 'sum', 'PRs merged'),
      m('reviews', 'sum', 'Code reviews'),
      m('hours_logged', 'sum', 'Hours logged'),
      m('focus_hours', 'sum', 'Focus hours'),
      m('lines_changed', 'sum', 'Lines changed'),
    ],
  },
  display: { valueFormatting: { type: 'compact' } },
};

const weeklyCommits: WidgetSpec = {
  id: 'da-commits',
  type: 'line_chart',
  title: 'Weekly commits',
  subtitle: 'One line per developer',
  w: 8,
  h: 4,
  source: sql(`SELECT day, member, commits FROM ${ACTIVITY} ORDER BY member, day`),
  query: {
    metricFields: [m('commits')],
    dimensionFields: [d('day', { dateBucket: 'week' }), d('member')],
  },
  display: { valueFormatting: INT },
};

/**
 * Divides the sums rather than averaging daily ratios, so long days weigh more: 6 of 8 hours and 1
 * of 2 give 70%, not 62.5%. The factor 100.0 avoids integer division, and without logged hours the
 * result is null.
 */
const focusRatio: WidgetSpec = {
  id: 'da-focus',
  type: 'gauge',
  title: 'Focus time ratio',
  subtitle: 'Deep-work share of logged hours (target 65%)',
  w: 4,
  h: 4,
  source: sql(`
    SELECT round(100.0 * sum(focus_hours) / nullif(sum(hours_logged), 0), 1) AS focus
    FROM ${ACTIVITY}`),
  query: { metricFields: [m('focus')] },
  display: { valueFormatting: PCT, gaugeMin: 0, gaugeMax: 100, gaugeTarget: 65 },
};

/**
 * Sorts by sprint id, as names sort as text and would put "Sprint 10" before "Sprint 2". The
 * period applies to each task's completion, so a sprint that lies partly outside it shows only the
 * points completed inside.
 */
const pointsPerSprint: WidgetSpec = {
  id: 'da-points',
  type: 'bar_chart',
  title: 'Points delivered per sprint',
  subtitle: 'Stacked by developer',
  w: 8,
  h: 4,
  source: sql(`
    SELECT s.name AS sprint, t.assignee, t.story_points
    FROM dev_tasks t JOIN sprints s ON s.id = t.sprint_id
    WHERE t.status = 'Done' AND ${inPeriod('t.completed_at')}
      AND ${matches('t.assignee', 'developer')}
    ORDER BY s.id, t.assignee`),
  query: {
    metricFields: [m('story_points')],
    dimensionFields: [d('sprint'), d('assignee')],
  },
  display: { chartStacked: true, valueFormatting: unit(' pts') },
};

const cycleTime: WidgetSpec = {
  id: 'da-cycle',
  type: 'bar_chart',
  title: 'Average cycle time',
  subtitle: 'Days from start to done',
  w: 4,
  h: 4,
  source: sql(`SELECT assignee, cycle_days FROM dev_tasks WHERE ${DELIVERED} ORDER BY assignee`),
  query: {
    metricFields: [m('cycle_days', 'avg', 'Avg cycle (days)')],
    dimensionFields: [d('assignee')],
  },
  display: { chartHorizontal: true, valueFormatting: unit(' d', 1) },
};

/**
 * The parentheses around the OR are needed: AND binds tighter, and the developer condition would
 * otherwise apply only to the completed tasks. As open tasks are read too, the points and the
 * fixed bugs have filters of their own. The aliases of the metrics are the names of the result's
 * columns, so `sort` and the table columns must repeat them exactly.
 */
const scorecard: WidgetSpec = {
  id: 'da-scorecard',
  type: 'table',
  title: 'Developer scorecard',
  subtitle: 'Throughput and quality for the period',
  w: 8,
  h: 4,
  source: sql(`
    SELECT task_key, assignee, status, type, story_points, cycle_days, reopened, is_overdue
    FROM dev_tasks
    WHERE (${inPeriod('created_at')} OR ${inPeriod('completed_at')}) AND ${DEV}`),
  query: {
    dimensionFields: [d('assignee')],
    metricFields: [
      m('task_key', 'count', 'Tasks'),
      m('story_points', 'sum', 'Points done', { filters: [f('status', 'equals', 'Done')] }),
      m('task_key', 'count', 'Bugs fixed', {
        filters: [f('type', 'equals', 'Bug'), f('status', 'equals', 'Done')],
      }),
      m('cycle_days', 'avg', 'Avg cycle (d)'),
      m('reopened', 'sum', 'Reopened'),
      m('is_overdue', 'sum', 'Overdue'),
    ],
    sort: [{ field: 'Points done', direction: 'desc' }],
  },
  display: {
    tableColumns: [
      col('assignee', 'Developer', 'user_avatar'),
      count('Tasks'),
      count('Points done'),
      count('Bugs fixed'),
      { ...count('Avg cycle (d)'), formatting: DEC1 },
      count('Reopened'),
      count('Overdue'),
    ],
    actions: [crossFilter('da-focus-dev', 'developer', 'assignee', 'on_row_click')],
  },
};

/**
 * Doesn't select the member, so each week holds the hours of all chosen developers together.
 */
const hours: WidgetSpec = {
  id: 'da-hours',
  type: 'area_chart',
  title: 'Focus vs meetings',
  subtitle: 'Hours per week',
  w: 4,
  h: 4,
  source: sql(`SELECT day, focus_hours, meeting_hours FROM ${ACTIVITY} ORDER BY day`),
  query: {
    metricFields: [m('focus_hours', 'sum', 'Focus'), m('meeting_hours', 'sum', 'Meetings')],
    dimensionFields: [d('day', { dateBucket: 'week' })],
  },
  display: { valueFormatting: unit(' h') },
};

/**
 * Goes by the day a task was created, so open tasks count as well, unlike in the chart of work
 * types beside it.
 */
const components: WidgetSpec = {
  id: 'da-components',
  type: 'heatmap',
  title: 'Where the work goes',
  subtitle: 'Tasks by component and developer',
  w: 6,
  h: 4,
  source: sql(`
    SELECT component, assignee, task_key FROM dev_tasks
    WHERE ${inPeriod('created_at')} AND ${DEV} ORDER BY component, assignee`),
  query: {
    metricFields: [m('task_key', 'count')],
    dimensionFields: [d('component'), d('assignee')],
  },
};

/**
 * Adds up in SQL to sort the types by their total. The metric then sums one row per type, which
 * leaves the value as it is.
 */
const workTypes: WidgetSpec = {
  id: 'da-types',
  type: 'pie_donut',
  title: 'Points by work type',
  subtitle: 'Delivered in the period',
  w: 6,
  h: 4,
  source: sql(`
    SELECT type, sum(story_points) AS points FROM dev_tasks
    WHERE ${DELIVERED} GROUP BY type ORDER BY points DESC`),
  query: { metricFields: [m('points', 'sum', 'Points')], dimensionFields: [d('type')] },
  display: { chartInnerRadius: 0 },
};

/**
 * The label is also the key, so it has to equal the alias of a metric. Being a function
 * declaration, this can be called by the scorecard above while the module loads.
 */
function count(label: string) {
  return col(label, label, 'number', { align: 'right' });
}

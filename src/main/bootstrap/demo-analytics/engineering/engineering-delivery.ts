/*
 * Defines the dashboard for a single sprint: its progress, its risks, the load of each developer
 * and the backlog, from which tasks are opened and updated. Most widgets share one condition for
 * the chosen sprint and developer. Velocity and the recently completed work look beyond the
 * sprint, and the commit heatmap follows the calendar instead. Statements are built once when the
 * module loads; filter values and the current date enter only when they run. Clicks on the
 * workload and the backlog lead to the developer analytics dashboard, with the assignee as its
 * filter value.
 */
import type { DashboardDefinition } from '#shared/dashboards/definition';
import { DEMO_TEAM } from '#shared/demo-data/demo-team';

import { button, drillTo, openUrl } from '../demo-dashboard-kit/actions';
import { dashboard, type WidgetSpec } from '../demo-dashboard-kit/dashboard';
import { col, INT, PCT, unit } from '../demo-dashboard-kit/formats';
import { d, m } from '../demo-dashboard-kit/query';
import { matches, sql } from '../demo-dashboard-kit/sources';
import {
  DEV,
  developerFilter,
  DEVELOPER_ANALYTICS_ID,
  ENGINEERING_DELIVERY_ID,
  LOGS_DASHBOARD_ID,
  ONE_SPRINT,
  PRIORITY,
  SPRINT,
  sprintFilter,
  TASK_STATUS,
} from './scope';
import { ADD_TASK_APP_ID, UPDATE_TASK_APP_ID } from './task-apps';

/**
 * Its columns have no table prefix, so it suits statements on `dev_tasks` alone. A condition with
 * OR before it needs parentheses.
 */
const IN_SCOPE = `${SPRINT} AND ${DEV}`;
/**
 * An SQL expression, so the day is worked out at each run and not when the module loads. Without
 * 'localtime' SQLite would give the day in UTC, which differs from the local one for some hours.
 */
const TODAY = "date('now', 'localtime')";
/**
 * Ranks the statuses from done to not begun, since their names in alphabetical order would make no
 * sense. Any other status, such as Blocked, comes last with 4.
 */
const STATUS_ORDER = `
  CASE status WHEN 'Done' THEN 0 WHEN 'In Review' THEN 1 WHEN 'In Progress' THEN 2
    WHEN 'To Do' THEN 3 ELSE 4 END`;

/**
 * The first names of the first three members. The description gives each a fixed role, so the
 * order of the team matters, and with fewer than three it would read "undefined".
 */
const [backend, frontend, fullStack] = DEMO_TEAM.map(({ name }) => name.split(' ')[0]);

/** One sprint at a glance, and the place to add and update its tasks. */
export const engineeringDeliveryDashboard = (): DashboardDefinition =>
  dashboard(
    {
      id: ENGINEERING_DELIVERY_ID,
      name: 'Engineering Delivery — Team of 3',
      description: `Sprint command centre for ${backend} (backend), ${frontend} (frontend) and ${fullStack} (full-stack): scope, burndown, workload, velocity and the live backlog.`,
      category: 'Projects & Tasks',
      tags: ['sample', 'engineering', 'sprints', 'sql'],
      refreshInterval: 300,
      filters: [sprintFilter(), developerFilter()],
    },
    [
      [actions],
      [pointsDelivered, inFlight, cycleTime, atRisk],
      [scopeByStatus, sprintClock],
      [burndown, completion],
      [workload, commitRhythm],
      [backlog, recentlyCompleted],
      [velocity, workMix],
    ],
  );

/**
 * Has neither source nor query. The kit fills in a statement that reads no table, as the widget
 * consists of its buttons.
 */
const actions: WidgetSpec = {
  id: 'ed-actions',
  type: 'action_bar',
  title: 'Sprint command centre',
  subtitle: 'Add or update tasks here · click a task or developer for their performance analytics.',
  w: 12,
  h: 1,
  display: {
    actions: [
      {
        id: 'ed-add-task',
        trigger: 'on_click',
        label: 'Add task',
        targetType: 'open_app',
        targetAppId: ADD_TASK_APP_ID,
        autoRefreshOnSubmit: true,
        variant: 'success',
      },
      button('ed-open-analytics', 'Developer analytics', DEVELOPER_ANALYTICS_ID, 'primary'),
      button('ed-open-logs', 'Production logs', LOGS_DASHBOARD_ID),
      openUrl('ed-scrum-guide', 'https://scrumguides.org/', 'Scrum guide', 'on_click', 'ghost'),
    ],
  },
};

/**
 * Returns a row per day of completion, in order, so that the sparkline has its points. The metric
 * adds the days up to the figure shown: 5 and 8 points make 13. If nothing is done yet there is no
 * row at all.
 */
const pointsDelivered: WidgetSpec = {
  id: 'ed-kpi-points',
  type: 'kpi',
  title: 'Points delivered',
  subtitle: 'Story points done in scope',
  w: 3,
  h: 2,
  source: sql(`
    SELECT substr(completed_at, 1, 10) AS day, sum(story_points) AS points
    FROM dev_tasks WHERE status = 'Done' AND ${IN_SCOPE}
    GROUP BY day ORDER BY day`),
  query: { metricFields: [m('points')] },
  display: {
    icon: 'check',
    valueFormatting: unit(' pts'),
    colorTheme: 'success',
    kpiShowSparkline: true,
  },
};

/**
 * A count without GROUP BY returns one row even if no task matches, so the widget shows 0 rather
 * than nothing.
 */
const inFlight: WidgetSpec = {
  id: 'ed-kpi-flight',
  type: 'kpi',
  title: 'In flight',
  subtitle: 'In progress or in review',
  w: 3,
  h: 2,
  source: sql(`
    SELECT count(*) AS tasks FROM dev_tasks
    WHERE status IN ('In Progress', 'In Review') AND ${IN_SCOPE}`),
  query: { metricFields: [m('tasks')] },
  display: { icon: 'activity', valueFormatting: unit(' tasks'), colorTheme: 'info' },
};

/**
 * The rules go from strict to mild because 6 days meet both of the first two. Exactly 5 days are
 * not above 5, so they meet only the "Watch" rule.
 */
const cycleTime: WidgetSpec = {
  id: 'ed-kpi-cycle',
  type: 'kpi',
  title: 'Avg cycle time',
  subtitle: 'Start to done, completed tasks',
  w: 3,
  h: 2,
  source: sql(`SELECT cycle_days FROM dev_tasks WHERE status = 'Done' AND ${IN_SCOPE}`),
  query: { metricFields: [m('cycle_days', 'avg')] },
  display: {
    icon: 'clock',
    valueFormatting: unit(' days', 1),
    thresholds: [
      { operator: 'greater_than', value: 5, statusVariant: 'danger', badgeLabel: 'Slow' },
      { operator: 'greater_than', value: 3, statusVariant: 'warning', badgeLabel: 'Watch' },
      // Exactly 3 days are healthy too.
      { operator: 'less_than', value: 3.0001, statusVariant: 'success', badgeLabel: 'Healthy' },
    ],
  },
};

/**
 * A task that is both blocked and overdue counts once. The parentheses keep the sprint and the
 * developer applied to both halves of the OR. By the rules, 3 tasks or more call for action, 1 or
 * 2 for a look, and 0 is clear.
 */
const atRisk: WidgetSpec = {
  id: 'ed-kpi-risk',
  type: 'kpi',
  title: 'At risk',
  subtitle: 'Blocked or past due',
  w: 3,
  h: 2,
  source: sql(`
    SELECT count(*) AS tasks FROM dev_tasks
    WHERE (status = 'Blocked' OR is_overdue = 1) AND ${IN_SCOPE}`),
  query: { metricFields: [m('tasks')] },
  display: {
    icon: 'alert',
    valueFormatting: unit(' tasks'),
    colorTheme: 'danger',
    kpiLowerIsBetter: true,
    thresholds: [
      { operator: 'greater_than', value: 2, statusVariant: 'danger', badgeLabel: 'Act now' },
      { operator: 'greater_than', value: 0, statusVariant: 'warning', badgeLabel: 'Review' },
      { operator: 'equals', value: 0, statusVariant: 'success', badgeLabel: 'Clear' },
    ],
  },
};

/**
 * A status without tasks has no row, so it is missing from the distribution instead of showing 0.
 */
const scopeByStatus: WidgetSpec = {
  id: 'ed-status',
  type: 'status_distribution',
  title: 'Scope by status',
  subtitle: 'Tasks in the selected sprint',
  w: 8,
  h: 2,
  source: sql(`
    SELECT status, count(*) AS tasks FROM dev_tasks
    WHERE ${IN_SCOPE} GROUP BY status ORDER BY ${STATUS_ORDER}`),
  query: { metricFields: [m('tasks')], dimensionFields: [d('status')] },
};

/**
 * The first day counts as elapsed: on the start date the difference is 0, plus 1 makes 1 of 14
 * days, about 7%, and the seventh day gives 50%. The limits keep a sprint that hasn't begun at 0
 * and one that is over at 100. As the value is never below 0, the rule with -1 always applies. The
 * developer filter has no effect here.
 */
const sprintClock: WidgetSpec = {
  id: 'ed-sprint-clock',
  type: 'progress',
  title: 'Sprint time elapsed',
  subtitle: 'of the two-week sprint',
  w: 4,
  h: 2,
  source: sql(`
    SELECT round(
      max(0, min(14, julianday(${TODAY}) - julianday(start_date) + 1)) * 100 / 14
    ) AS elapsed
    FROM sprints WHERE id = ${ONE_SPRINT}`),
  query: { metricFields: [m('elapsed')] },
  display: {
    valueFormatting: { type: 'percent', decimals: 0 },
    // Time that passes is neither good nor bad.
    thresholds: [{ operator: 'greater_than', value: -1, statusVariant: 'info' }],
  },
};

/**
 * `days` counts on from the start date to the end date, both included. Unfinished tasks have a
 * null `done_on`, which no comparison matches, so their points remain. For days to come
 * `remaining` is null rather than 0, which would look like finished work. The ideal line falls
 * evenly from the total to 0: with 40 points from the 1st to the 11th, the 6th has 20. `one` and
 * `committed` hold a single row each, so joining them adds no rows to the days.
 */
const burndown: WidgetSpec = {
  id: 'ed-burndown',
  type: 'area_chart',
  title: 'Burndown',
  subtitle: 'Remaining story points against the ideal line',
  w: 8,
  h: 4,
  // A row for each day of the sprint. What remains is known up to today.
  source: sql(`
    WITH RECURSIVE
      one AS (SELECT id, start_date, end_date FROM sprints WHERE id = ${ONE_SPRINT}),
      days (day) AS (
        SELECT start_date FROM one
        UNION ALL SELECT date(day, '+1 day') FROM days WHERE day < (SELECT end_date FROM one)
      ),
      tasks AS (
        SELECT story_points, CASE status WHEN 'Done' THEN substr(completed_at, 1, 10) END AS done_on
        FROM dev_tasks WHERE sprint_id = (SELECT id FROM one) AND ${DEV}
      ),
      committed AS (SELECT coalesce(sum(story_points), 0) AS total FROM tasks)
    SELECT day,
      CASE WHEN day <= ${TODAY} THEN
        total - (SELECT coalesce(sum(story_points), 0) FROM tasks WHERE done_on <= day)
      END AS remaining,
      round(total * (1 - (julianday(day) - julianday(start_date))
        / (julianday(end_date) - julianday(start_date))), 1) AS ideal
    FROM days, one, committed ORDER BY day`),
  query: {
    metricFields: [m('remaining', 'sum', 'Remaining'), m('ideal', 'sum', 'Ideal')],
    dimensionFields: [d('day')],
  },
  display: { chartSmooth: false, valueFormatting: unit(' pts') },
};

/**
 * Weighs tasks by their points: 13 done of 20 give 65%, however many tasks that is. Without any
 * points to divide by, the result is null.
 */
const completion: WidgetSpec = {
  id: 'ed-completion',
  type: 'gauge',
  title: 'Sprint completion',
  subtitle: 'Points done of points committed',
  w: 4,
  h: 4,
  source: sql(`
    SELECT round(
      100.0 * sum(CASE status WHEN 'Done' THEN story_points ELSE 0 END)
        / nullif(sum(story_points), 0), 1
    ) AS completion
    FROM dev_tasks WHERE ${IN_SCOPE}`),
  query: { metricFields: [m('completion')] },
  display: { valueFormatting: PCT, gaugeMin: 0, gaugeMax: 100, gaugeTarget: 85 },
};

/**
 * Returns a row per task and leaves the sums to the chart. The order by status within each
 * assignee lists done work first. The drill-down reads `assignee`, so that dimension must stay.
 */
const workload: WidgetSpec = {
  id: 'ed-workload',
  type: 'bar_chart',
  title: 'Workload by developer',
  subtitle: 'Story points by status — click a bar to open that developer',
  w: 6,
  h: 4,
  source: sql(`
    SELECT assignee, status, story_points FROM dev_tasks
    WHERE ${IN_SCOPE} ORDER BY assignee, ${STATUS_ORDER}`),
  query: {
    metricFields: [m('story_points')],
    dimensionFields: [d('assignee'), d('status')],
  },
  display: {
    chartHorizontal: true,
    chartStacked: true,
    valueFormatting: unit(' pts'),
    actions: [openDeveloper('ed-workload-drill', 'on_click')],
  },
};

/**
 * Looks back 56 days from the local date, whatever sprint is chosen. The activity table calls the
 * developer `member`, so the condition is built for that column. The bucket adds up equal
 * weekdays: three Mondays with 4 commits each show 12.
 */
const commitRhythm: WidgetSpec = {
  id: 'ed-commit-heatmap',
  type: 'heatmap',
  title: 'Commit rhythm',
  subtitle: 'Commits by weekday, last 8 weeks (Sun–Thu work week)',
  w: 6,
  h: 4,
  source: sql(`
    SELECT day, member, commits FROM dev_activity
    WHERE day >= date('now', 'localtime', '-56 days') AND ${matches('member', 'developer')}
    ORDER BY member`),
  query: {
    metricFields: [m('commits')],
    dimensionFields: [d('day', { dateBucket: 'day_of_week' }), d('member')],
  },
  display: { valueFormatting: INT },
};

/**
 * No metrics or dimensions, so the rows arrive as selected. `type`, `component`, `estimate_hours`
 * and `spent_hours` appear in no table column, yet must stay for the update form. The order turns
 * the shared one around to put blocked work on top, then sorts by priority within a status.
 * `_update` is no field of the statement; its column exists for the button, which is why it can't
 * be sorted or searched.
 */
const backlog: WidgetSpec = {
  id: 'ed-backlog',
  type: 'table',
  title: 'Sprint backlog',
  subtitle: 'Blocked and in-flight work first · click a row for the developer',
  w: 8,
  h: 6,
  // The form that updates a task takes its values from the columns of the same names.
  source: sql(`
    SELECT task_key, title, assignee, status, priority, type, component, story_points, progress,
      due_date, estimate_hours, spent_hours
    FROM dev_tasks WHERE ${IN_SCOPE}
    ORDER BY
      CASE status WHEN 'Blocked' THEN 0 WHEN 'In Progress' THEN 1 WHEN 'In Review' THEN 2
        WHEN 'To Do' THEN 3 ELSE 4 END,
      CASE priority WHEN 'Critical' THEN 0 WHEN 'High' THEN 1 WHEN 'Medium' THEN 2 ELSE 3 END`),
  query: { limit: 300 },
  display: {
    tableColumns: [
      col('task_key', 'Key', 'code', { width: 90 }),
      col('title', 'Task'),
      col('assignee', 'Owner', 'user_avatar'),
      col('status', 'Status', 'status_badge', { badgeMap: TASK_STATUS }),
      col('priority', 'Priority', 'status_badge', { badgeMap: PRIORITY }),
      col('story_points', 'Pts', 'number', { align: 'right', width: 60 }),
      col('progress', 'Progress', 'progress_bar', { width: 110 }),
      col('due_date', 'Due', 'date_time', { formatting: { type: 'short_date' } }),
      col('_update', '', 'action_button', {
        sortable: false,
        searchable: false,
        width: 80,
        actionConfig: {
          id: 'ed-update-task',
          trigger: 'on_row_button',
          label: 'Update',
          targetType: 'open_app',
          targetAppId: UPDATE_TASK_APP_ID,
          autoRefreshOnSubmit: true,
          variant: 'primary',
        },
      }),
    ],
    actions: [openDeveloper('ed-row-drill', 'on_row_click')],
  },
};

/**
 * Leaves out the sprint condition, so a sprint that has just begun still shows earlier work. The
 * limit stands in the statement and in the query; to show more, raise both. In SQL, joining texts
 * with a null gives null, so a task without a component would lose its whole detail line.
 */
const recentlyCompleted: WidgetSpec = {
  id: 'ed-recent',
  type: 'timeline',
  title: 'Recently completed',
  subtitle: 'Latest work shipped',
  w: 4,
  h: 6,
  source: sql(`
    SELECT task_key || ' · ' || title AS title,
      assignee || ' · ' || story_points || ' pts · ' || component AS detail, completed_at, priority
    FROM dev_tasks WHERE status = 'Done' AND ${DEV}
    ORDER BY completed_at DESC LIMIT 30`),
  query: { limit: 30 },
  display: {
    fieldMap: { title: 'title', subtitle: 'detail', time: 'completed_at', status: 'priority' },
  },
};

/**
 * The developer condition belongs to the join and not to WHERE: a sprint in which the chosen
 * developer has no tasks then stays in the chart with 0 points. The inner query names the sums so
 * that the outer one can divide them: 34 of 40 points give 85. With nothing committed the rate is
 * null. It has its own axis because it is a percentage beside points, and is averaged since
 * percentages don't add up.
 */
const velocity: WidgetSpec = {
  id: 'ed-velocity',
  type: 'combo_chart',
  title: 'Velocity',
  subtitle: 'Committed vs completed points per sprint, with completion rate',
  w: 8,
  h: 4,
  source: sql(`
    SELECT sprint, committed, completed,
      round(100.0 * completed / nullif(committed, 0), 1) AS rate
    FROM (
      SELECT s.id, s.name AS sprint, coalesce(sum(t.story_points), 0) AS committed,
        coalesce(sum(CASE t.status WHEN 'Done' THEN t.story_points END), 0) AS completed
      FROM sprints s
      LEFT JOIN dev_tasks t ON t.sprint_id = s.id AND ${matches('t.assignee', 'developer')}
      WHERE s.status <> 'Planned' GROUP BY s.id
    ) ORDER BY id`),
  query: {
    metricFields: [
      m('committed', 'sum', 'Committed', { axis: 'left' }),
      m('completed', 'sum', 'Completed', { axis: 'left' }),
      m('rate', 'avg', 'Completion %', { axis: 'right' }),
    ],
    dimensionFields: [d('sprint')],
  },
};

/**
 * Counts tasks, not points, so a small fix weighs as much as a large feature. The statement has
 * counted already, hence the metric sums; counting again would give 1 for each type.
 */
const workMix: WidgetSpec = {
  id: 'ed-mix',
  type: 'pie_donut',
  title: 'Work mix',
  subtitle: 'Tasks by type',
  w: 4,
  h: 4,
  source: sql(`
    SELECT type, count(*) AS tasks FROM dev_tasks
    WHERE ${IN_SCOPE} GROUP BY type ORDER BY tasks DESC`),
  query: { metricFields: [m('tasks')], dimensionFields: [d('type')] },
  display: { chartInnerRadius: 58 },
};

/**
 * A function declaration, because the widgets above call it while the module loads, when a
 * constant down here would not be set yet.
 */
function openDeveloper(id: string, trigger: 'on_click' | 'on_row_click') {
  // The placeholder is filled from the clicked row, so a widget that uses this must select
  // `assignee`. The key must be that of the developer filter on the target dashboard.
  const parameters = { developer: '{{ row.assignee }}' };
  return drillTo(id, DEVELOPER_ANALYTICS_ID, 'Open developer', parameters, trigger);
}

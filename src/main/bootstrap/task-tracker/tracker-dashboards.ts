/*
 * Builds two linked dashboards over the same sheet: a table of tasks with buttons that open the
 * apps, and an analytics page of counts and charts. Both go through trackerDashboard for the
 * common frame and through widget for each part, which fills in what a widget leaves out. The
 * sheet widgets take their data source from tasksDataSource with the same spreadsheet id. Row
 * buttons carry the row's number and its full text to the form, and the workflows rely on these to
 * find the row and to refuse one that has changed.
 */
import {
  CURRENT_DASHBOARD_SCHEMA_VERSION,
  type DashboardDefinition,
  type DashboardWidget,
  type DateBucket,
  type TableColumn,
  type WidgetAction,
  type WidgetDataSource,
  type WidgetDisplayOptions,
  type WidgetQuery,
} from '#shared/dashboards/definition';
import { getDefaultWidgetLayout, type WidgetType } from '#shared/dashboards/widget-types';

import { TASK_TRACKER_APPS } from '../built-in-ids';
import { m } from '../demo-analytics/demo-dashboard-kit/query';
import { col, DEC1 } from '../demo-analytics/demo-dashboard-kit/formats';
import {
  memberFilterBinding,
  memberFilterClause,
  SHEET_COLUMNS,
  type SheetColumn,
  SPREADSHEET_ID_PLACEHOLDER,
  statusFilterBinding,
  statusFilterClause,
  taskTrackerGlobalFilters,
  tasksDataSource,
} from './task-sheet';

/**
 * Both ids have to stay the same from version to version. The seeder finds the earlier dashboards
 * by them to recover the spreadsheet id, and stores the new ones under them. The two dashboards
 * also link to each other by id.
 */
export const TASK_TRACKER_ID = 'seed-dashboard-task-tracker';
export const TASK_TRACKER_ANALYTICS_ID = 'seed-dashboard-task-tracker-analytics';

/**
 * The one section and the widgets in it have to name the same id.
 */
const SECTION_ID = 'sec-overview';

/**
 * What differs between the two dashboards. The rest of the definition comes from trackerDashboard.
 */
type Texts = Pick<DashboardDefinition, 'id' | 'name' | 'description' | 'tags' | 'widgets'>;

/** It says nothing about the list of dashboards: there, one that another leads to stands below that. */
function trackerDashboard(texts: Texts): DashboardDefinition {
  // Taken once, so that a newly built definition has equal times of creation and change.
  const time = new Date().toISOString();
  return {
    ...texts,
    schemaVersion: CURRENT_DASHBOARD_SCHEMA_VERSION,
    category: 'Projects & Tasks',
    refreshInterval: 0,
    filterLayout: 'bar',
    filterMode: 'live',
    globalFilters: taskTrackerGlobalFilters(),
    sections: [
      {
        id: SECTION_ID,
        title: 'Overview',
        description: '',
        collapsed: false,
        order: 0,
        hideHeader: true,
      },
    ],
    createdAt: time,
    updatedAt: time,
  };
}

/** Place and size, and the least width and height. */
type Box = readonly [x: number, y: number, w: number, h: number, minW: number, minH: number];

/**
 * What a widget states for itself. An optional part that is left out gets an empty default in
 * widget.
 */
interface Facts {
  readonly subtitle?: string;
  readonly source: WidgetDataSource;
  readonly query: Partial<WidgetQuery>;
  readonly display?: WidgetDisplayOptions;
  readonly filterBindings?: DashboardWidget['filterBindings'];
}

function widget(
  id: string,
  type: WidgetType,
  title: string,
  [x, y, w, h, minW, minH]: Box,
  { subtitle = '', source, query, display = {}, filterBindings = [] }: Facts,
): DashboardWidget {
  // The order of the spreads decides what wins. The box replaces the default place and size of the
  // widget type, and the query's own fields replace the defaults below them. A list is replaced as
  // a whole and not joined: a widget that gives filters has just those. The limit is 50 unless the
  // query names one, as the task table does with 200.
  return {
    id,
    type,
    title,
    subtitle,
    sectionId: SECTION_ID,
    layout: { ...getDefaultWidgetLayout(type), x, y, w, h, minW, minH },
    dataSource: source,
    query: {
      metricFields: [],
      calculatedFormulas: [],
      dimensionFields: [],
      filters: [],
      sort: [],
      limit: 50,
      offset: 0,
      ...query,
    },
    displayOptions: display,
    actions: [],
    filterBindings,
  };
}

/**
 * The buttons sit in display, but a widget needs a source and a query as well. This one names the
 * internal tasks and not the sheet, so the bar holds no spreadsheet id and does not itself call
 * for the Google Sheets connector. It spans the full 12 columns at the top.
 */
const actionBar = (id: string, title: string, actions: readonly WidgetAction[]): DashboardWidget =>
  widget(id, 'action_bar', title, [0, 0, 12, 1, 4, 1], {
    source: { sourceType: 'internal', connectorId: 'tasks', operation: 'list', parameters: {} },
    query: { metricFields: [m('id', 'count')] },
    display: { actions },
  });

/** All tasks of the team, with buttons that change the sheet. */
export const taskTrackerDashboard = (
  spreadsheetId = SPREADSHEET_ID_PLACEHOLDER,
): DashboardDefinition =>
  trackerDashboard({
    id: TASK_TRACKER_ID,
    name: 'Task Tracker',
    description:
      'Every task in the Team Status Tracker sheet, live and filterable by status and member. Add a task, update one inline — status, attendance and trend analytics live on their own tab.',
    tags: ['tasks', 'google sheets'],
    widgets: [
      actionBar('w-actions', 'Actions', [
        {
          id: 'a-add-task',
          trigger: 'on_click',
          label: '+ Add Task',
          variant: 'primary',
          targetType: 'open_app',
          targetAppId: TASK_TRACKER_APPS.add.id,
          autoRefreshOnSubmit: true,
        },
        {
          id: 'a-open-analytics',
          trigger: 'on_click',
          label: 'View Analytics →',
          variant: 'secondary',
          targetType: 'drill_through',
          targetDashboardId: TASK_TRACKER_ANALYTICS_ID,
        },
      ]),
      widget('w-tasks-table', 'table', 'All tasks', [0, 2, 12, 12, 6, 6], {
        subtitle:
          "Newest first. Set the spreadsheet id in each widget's data source before using this dashboard — see the Team Status Tracker README.",
        source: tasksDataSource(spreadsheetId),
        query: {
          filters: [statusFilterClause(), memberFilterClause()],
          sort: [{ field: 'assignedAt', direction: 'desc' }],
          limit: 200,
        },
        display: { tableColumns: taskColumns() },
        filterBindings: [...statusFilterBinding(), ...memberFilterBinding()],
      }),
    ],
  });

/**
 * The keys of the data columns are names from SHEET_COLUMNS, by which the rows are read. The badge
 * keys have to equal the cell texts: the four entries of STATUSES, and the TRUE and FALSE that the
 * workflows write. assignedAt has no column here, although the table is sorted by it. The delete
 * button passes on only the two fields that its form shows, besides the row number and text that
 * each row button adds.
 */
const taskColumns = (): TableColumn[] => [
  col('project', 'Project'),
  col('member', 'Member'),
  col('task', 'Task', 'text', { width: '22%' }),
  col('progress', 'Progress', 'percent', { formatting: { type: 'percent', decimals: 0 } }),
  col('status', 'Status', 'status_badge', {
    searchable: false,
    badgeMap: {
      New: { label: 'New', variant: 'neutral' },
      'In Progress': { label: 'In Progress', variant: 'info' },
      Pending: { label: 'Pending', variant: 'warning' },
      Done: { label: 'Done', variant: 'success' },
    },
  }),
  col('estimatedDays', 'Est. days', 'number', { formatting: DEC1 }),
  col('due', 'Due', 'text', { searchable: false }),
  col('priority', 'Priority', 'text', { searchable: false }),
  col('absent', 'Absent', 'status_badge', {
    searchable: false,
    badgeMap: {
      TRUE: { label: 'Absent', variant: 'danger' },
      FALSE: { label: 'Present', variant: 'neutral' },
    },
  }),
  col('assignedBy', 'Assigned by', 'text', { sortable: false, searchable: false }),
  // The form writes its whole row, so it gets all that it can edit.
  rowButton('_row', 'a-update-status', 'Update', 'secondary', TASK_TRACKER_APPS.update.id, [
    'member',
    'task',
    'project',
    'priority',
    'due',
    'estimatedDays',
    'assignedBy',
    'status',
    'progress',
    'absent',
  ]),
  rowButton('_delete', 'a-delete-task', 'Delete', 'danger', TASK_TRACKER_APPS.delete.id, [
    'member',
    'task',
  ]),
];

/**
 * The first task stands below the headings, so its _row is 2 and the form gets rowIndex 2. The
 * given fields are copied under their own names, which have to be keys of the form. seenRow
 * ignores that choice and joins all eleven columns, so that a change in any cell is noticed, even
 * one the form does not show. Its order and its " | " have to match the comparison step of the
 * workflows exactly, or each update and deletion would be refused.
 */
const rowButton = (
  key: string,
  id: string,
  label: string,
  variant: string,
  targetAppId: string,
  fields: readonly SheetColumn[],
): TableColumn => ({
  key,
  label: '',
  type: 'action_button',
  actionConfig: {
    id,
    trigger: 'on_row_button',
    label,
    variant,
    targetType: 'open_app',
    targetAppId,
    autoRefreshOnSubmit: true,
    parameterMappings: [
      { appFieldKey: 'rowIndex', contextExpression: '{{ row._row }}' },
      ...fields.map((field) => ({
        appFieldKey: field,
        contextExpression: `{{ row.${field} }}`,
      })),
      // By it, the app finds out whether the row still is what people saw here.
      {
        appFieldKey: 'seenRow',
        contextExpression: SHEET_COLUMNS.map((field) => `{{ row.${field} }}`).join(' | '),
      },
    ],
  },
});

/** How the tasks of the team are spread over people and time. */
export function taskTrackerAnalyticsDashboard(
  spreadsheetId = SPREADSHEET_ID_PLACEHOLDER,
): DashboardDefinition {
  /** Each counts rows of the sheet. The tiles keep their own question, whatever status is chosen. */
  const tile = (
    id: string,
    title: string,
    x: number,
    condition: readonly [SheetColumn, string] | undefined,
    display: WidgetDisplayOptions,
    subtitle = '',
  ) =>
    widget(id, 'kpi', title, [x, 2, 3, 2, 2, 2], {
      subtitle,
      source: tasksDataSource(spreadsheetId),
      query: {
        metricFields: [m('task', 'count')],
        filters: [
          ...(condition
            ? [{ field: condition[0], operator: 'equals' as const, value: condition[1] }]
            : []),
          memberFilterClause(),
        ],
      },
      display,
      filterBindings: memberFilterBinding(),
    });

  // A clause names a filter key and a binding ties that key to a column, so a widget that follows
  // a filter needs both. This gives the clauses for member and status, and followsBoth gives the
  // bindings. The tiles use neither helper and follow the member alone.
  const chosen = () => ({ filters: [memberFilterClause(), statusFilterClause()] });
  const followsBoth = () => ({
    source: tasksDataSource(spreadsheetId),
    filterBindings: [...statusFilterBinding(), ...memberFilterBinding()],
  });

  // The bucket also goes into the widget's id, as in w-tasks-per-week, so each bucket can be used
  // once on the dashboard. Rows are counted by the time in column A, which the add workflow stamps
  // and the update leaves alone.
  const addedPer = (dateBucket: DateBucket, title: string, box: Box, subtitle = '') =>
    widget(`w-tasks-per-${dateBucket}`, 'bar_chart', title, box, {
      ...followsBoth(),
      subtitle,
      query: {
        ...chosen(),
        metricFields: [m('task', 'count', 'Tasks')],
        dimensionFields: [{ field: 'assignedAt', dateBucket }],
      },
      display: { chartShowLegend: false },
    });

  // The boxes fill a grid of 12 columns: four tiles of width 3 at y 2, then 5 + 7 at y 4, 6 + 6 at
  // y 10, and the table at y 16. A box that is moved or made taller affects the y of those below.
  // In the table for each developer, the names total, delayed and absencesThisMonth link a metric
  // to its column and have to agree. The last two carry filters of their own, so the three counts
  // differ within one row: an unfinished task past its due date adds to total and to delayed.
  return trackerDashboard({
    id: TASK_TRACKER_ANALYTICS_ID,
    name: 'Task Tracker Analytics',
    description:
      'Status, attendance and trend analytics for the Team Status Tracker sheet. Filter by status or member to slice any chart below.',
    tags: ['tasks', 'google sheets', 'analytics'],
    widgets: [
      actionBar('w-back', 'Back', [
        {
          id: 'a-back-to-tracker',
          trigger: 'on_click',
          label: '← Back to Task Tracker',
          variant: 'secondary',
          targetType: 'drill_through',
          targetDashboardId: TASK_TRACKER_ID,
          isReturnLink: true,
        },
      ]),
      tile('w-kpi-total', 'Total Tasks', 0, undefined, { icon: 'checklist' }),
      tile('w-kpi-inprogress', 'In Progress', 3, ['status', 'In Progress'], {
        icon: 'trending_up',
        colorTheme: 'info',
      }),
      tile('w-kpi-done', 'Done', 6, ['status', 'Done'], {
        icon: 'task_alt',
        colorTheme: 'success',
      }),
      tile(
        'w-kpi-absent',
        'Absences',
        9,
        ['absent', 'TRUE'],
        { colorTheme: 'warning' },
        'All time',
      ),
      widget(
        'w-status-distribution',
        'status_distribution',
        'Tasks by Status',
        [0, 4, 5, 3, 3, 3],
        {
          ...followsBoth(),
          query: {
            ...chosen(),
            metricFields: [m('task', 'count')],
            dimensionFields: [{ field: 'status' }],
          },
        },
      ),
      addedPer('day', 'Tasks Added Per Day', [5, 4, 7, 6, 4, 3]),
      addedPer('week', 'Tasks Added Per Week', [0, 10, 6, 6, 4, 3]),
      addedPer(
        'month',
        'Tasks Added Per Month',
        [6, 10, 6, 6, 4, 3],
        'Also the yearly view — month labels carry their year',
      ),
      widget('w-per-developer-kpis', 'table', 'Per-Developer KPIs', [0, 16, 12, 6, 6, 4], {
        ...followsBoth(),
        subtitle:
          'Delayed = not Done and past its due date. Absences This Month resets on the 1st.',
        query: {
          ...chosen(),
          metricFields: [
            m('task', 'count', 'total'),
            m('task', 'count', 'delayed', {
              filters: [
                { field: 'status', operator: 'not_equals', value: 'Done' },
                { field: 'due', operator: 'less_than', value: '{{today}}' },
              ],
            }),
            m('task', 'count', 'absencesThisMonth', {
              filters: [
                { field: 'absent', operator: 'equals', value: 'TRUE' },
                { field: 'assignedAt', operator: 'greater_or_equal', value: '{{startOfMonth}}' },
              ],
            }),
          ],
          dimensionFields: [{ field: 'member' }],
        },
        display: {
          tableColumns: [
            col('member', 'Developer', 'text', { searchable: false }),
            col('total', 'Total Tasks', 'number'),
            col('delayed', 'Delayed', 'number'),
            col('absencesThisMonth', 'Absences This Month', 'number'),
          ],
        },
      }),
    ],
  });
}

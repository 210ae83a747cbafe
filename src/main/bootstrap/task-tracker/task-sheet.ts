import type {
  FilterBinding,
  GlobalFilter,
  WidgetDataSource,
  WidgetFilter,
} from '#shared/dashboards/definition';

// The sheet of a team's tasks, as the dashboards and the apps know it: one task in each row, below a
// row of headings.

/** The name under which people install the connector. */
export const SHEETS_CONNECTOR = 'Google Sheets';

export const SHEET_TAB = 'Tasks';
/** To the last row: new tasks stand at the end. */
const SHEET_RANGE = `${SHEET_TAB}!A2:K`;

/** From column A on. */
export const SHEET_COLUMNS = [
  'assignedAt',
  'project',
  'member',
  'task',
  'progress',
  'status',
  'estimatedDays',
  'due',
  'priority',
  'absent',
  'assignedBy',
] as const;
export type SheetColumn = (typeof SHEET_COLUMNS)[number];

export const MEMBERS = ['Layla Haddad', 'Omar Nasser', 'Sara Qahtani'];
export const PROJECTS = ['Customer Portal', 'Mobile App'];
export const STATUSES = ['New', 'In Progress', 'Pending', 'Done'];

/** Stands in every widget until somebody names a spreadsheet. Widgets that hold it say so. */
export const SPREADSHEET_ID_PLACEHOLDER = 'REPLACE_WITH_YOUR_GOOGLE_SHEET_ID';

/** The same for all widgets, so that one request serves those that load together. */
export const tasksDataSource = (spreadsheetId = SPREADSHEET_ID_PLACEHOLDER): WidgetDataSource => ({
  sourceType: 'api',
  connectorId: SHEETS_CONNECTOR,
  connectorName: SHEETS_CONNECTOR,
  operation: 'read-range',
  parameters: { spreadsheetId, range: SHEET_RANGE, majorDimension: 'ROWS' },
  sheetColumns: [...SHEET_COLUMNS],
});

export const taskTrackerGlobalFilters = (): GlobalFilter[] => [
  filterOf('status', 'Status', STATUSES),
  filterOf('member', 'Member', MEMBERS),
];

const filterOf = (column: SheetColumn, label: string, values: readonly string[]): GlobalFilter => ({
  id: `f-${column}`,
  key: `${column}Filter`,
  label,
  controlType: 'select',
  defaultValue: '',
  options: [{ label: 'All', value: '' }, ...values.map((value) => ({ label: value, value }))],
});

const clauseOf = (column: SheetColumn): WidgetFilter => ({
  field: column,
  operator: 'equals',
  value: '',
  isDynamic: true,
  dynamicFilterKey: `${column}Filter`,
});

const bindingOf = (column: SheetColumn): FilterBinding[] => [
  { globalFilterKey: `${column}Filter`, targetFieldKey: column },
];

export const memberFilterClause = () => clauseOf('member');
export const memberFilterBinding = () => bindingOf('member');
export const statusFilterClause = () => clauseOf('status');
export const statusFilterBinding = () => bindingOf('status');

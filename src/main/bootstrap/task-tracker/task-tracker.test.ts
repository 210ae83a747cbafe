/*
 * Plays the task tracker from seeding to changed cells, against a local sheet server that stands
 * in for Google Sheets behind a real connector record. One test follows the seeding through a
 * missing connector and a version change. The other takes form values from the stored button
 * mappings and runs the stored workflows with them, so that dashboard, form keys and workflows are
 * proved to fit together. What counts in the end is the content of sheet.rows.
 */
import { afterEach, beforeEach, expect, it } from 'vitest';

import { resolveActionValue } from '#shared/dashboards/action-value';
import type { DataRecord } from '#shared/dashboards/record-value';
import { workflowSchema } from '#shared/workflow/workflow-schema';

import {
  SHEET_ENDPOINTS,
  startTaskSheet,
  type TaskSheet,
} from '../../../../tests/peers/task-sheet';
import { rowsOf, useDashboards } from '../../dashboards/dashboards.fixture';
import { dashboardRepo } from '../../database/repos/dashboard-repo';
import { appRepo } from '../../database/repos/app-repo';
import { settingsRepo } from '../../database/repos/settings-repo';
import { workflowRepo } from '../../database/repos/workflow-repo';
import { apiIntegrationService } from '../../integrations/api-integration-service';
import { provideConnectorSources } from '../../integrations/tools/connector-tool-service';
import { apiConnectors } from '../../integrations/runtime/api-connectors';
import { sampleContext } from '../../step-kit/step-context.fixture';
import { getStepHandler } from '../../steps/handlers';
import { TASK_TRACKER_APPS } from '../built-in-ids';
import { seedTaskTrackerDashboard } from './seed-task-tracker';
import { SHEETS_CONNECTOR, SPREADSHEET_ID_PLACEHOLDER, tasksDataSource } from './task-sheet';
import { TASK_TRACKER_ANALYTICS_ID, TASK_TRACKER_ID } from './tracker-dashboards';

useDashboards();

/**
 * Eleven headings, in the order of SHEET_COLUMNS. They fill row 1, so the first task stands in row
 * 2.
 */
const HEADINGS = 'Assigned,Project,Member,Task,Progress,Status,Days,Due,Priority,Absent,By';
const LOGIN = '2026-12-01T08:00:00.000Z,Web,Ada,Fix login,40,In Progress,2,15/01/2027,High,TRUE,Bo';
/**
 * This row ends after its status, as Sheets leaves off empty cells at the end. The five missing
 * cells have to read the same on the dashboard and in the workflow, or the comparison would refuse
 * the row.
 */
const INVOICES = ',Web,Ada,Page invoices,0,New';

let sheet: TaskSheet;
// Each test gets a fresh sheet, because the workflows change its rows in place.
beforeEach(async () => {
  sheet = await startTaskSheet([HEADINGS, LOGIN, INVOICES].map((row) => row.split(',')));
  provideConnectorSources([apiConnectors]);
});
afterEach(() => sheet.stop());

const installConnector = () =>
  apiIntegrationService.upsert({
    name: SHEETS_CONNECTOR,
    baseUrl: sheet.baseUrl,
    authType: 'none',
    endpoints: SHEET_ENDPOINTS,
  });

/**
 * Widgets without the parameter, such as the action bar, add nothing to the list.
 */
const spreadsheetIds = (dashboardId: string) =>
  dashboardRepo
    .get(dashboardId)
    ?.widgets.flatMap(({ dataSource }) => dataSource.parameters['spreadsheetId'] ?? []);

it('waits for the connector, and keeps the spreadsheet that people have chosen', () => {
  // Without the connector the apps are stored and the dashboards are not.
  seedTaskTrackerDashboard();
  expect(appRepo.get(TASK_TRACKER_APPS.add.id)).toBeTruthy();
  expect(dashboardRepo.list()).toEqual([]);

  installConnector();
  seedTaskTrackerDashboard();
  const tracker = dashboardRepo.get(TASK_TRACKER_ID);
  if (!tracker) throw new Error('The dashboard is missing.');
  expect(spreadsheetIds(TASK_TRACKER_ID)).toEqual([SPREADSHEET_ID_PLACEHOLDER]);
  const listed = dashboardRepo
    .list()
    .map(({ id, showInDashboardList }) => [id, showInDashboardList]);
  expect(Object.fromEntries(listed)).toEqual({
    [TASK_TRACKER_ANALYTICS_ID]: false,
    [TASK_TRACKER_ID]: true,
  });

  // Only the tracker's table gets the new id. The analytics dashboard still holds the placeholder,
  // so the last expectation shows that the id spreads from one dashboard to the other.
  const widgets = tracker.widgets.map((widget) => ({
    ...widget,
    ...(widget.type === 'table' && { dataSource: tasksDataSource('ours') }),
  }));
  dashboardRepo.upsert({ ...tracker, definition: { ...tracker, widgets } });
  // Any version other than the current one makes the dashboards due again.
  settingsRepo.set('seed.taskTrackerDashboardVersion', 'v9');
  seedTaskTrackerDashboard();
  expect(new Set(spreadsheetIds(TASK_TRACKER_ANALYTICS_ID))).toEqual(new Set(['ours']));
});

/** What the form gets when the button in a row of the table is clicked. */
async function opened(button: '_row' | '_delete', index: number) {
  const rows = (await rowsOf(tasksDataSource('ours'))) as DataRecord[];
  const column = dashboardRepo
    .get(TASK_TRACKER_ID)
    ?.widgets.find(({ type }) => type === 'table')
    ?.displayOptions.tableColumns?.find(({ key }) => key === button);
  const mappings = column?.actionConfig?.parameterMappings ?? [];
  // The expressions come from the stored dashboard and are resolved against a row that was read
  // through the connector, just as a click would do it.
  const values = mappings.map(({ appFieldKey, contextExpression }) => [
    appFieldKey,
    resolveActionValue(contextExpression, { row: rows[index] }),
  ]);
  return Object.fromEntries(values) as DataRecord;
}

async function run(app: keyof typeof TASK_TRACKER_APPS, params: DataRecord) {
  const stored = workflowRepo.get(TASK_TRACKER_APPS[app].workflowId)?.jsonContent ?? '';
  const context = sampleContext({}, { secretsCache: { GOOGLE_SHEET_ID: 'ours' } });
  Object.assign(context.bag.input.params, params);
  // The steps share one context, in the order of the list, so each finds the results of those
  // before it. A step that throws ends the run.
  for (const step of workflowSchema.parse(JSON.parse(stored)).steps) {
    await (await getStepHandler(step.type)).execute(step, context);
  }
  return context.bag.results['summary'];
}

it('changes the row that people saw, and no other one', async () => {
  installConnector();
  seedTaskTrackerDashboard();

  const login = await opened('_row', 0);
  // The leading minus sign would make a formula of the task if it were not sent as text. The null
  // date has to clear the cell that held 15/01/2027.
  const change = { ...login, task: '- fix login', status: 'Done', progress: 100, due: null };
  expect(await run('update', { ...change, absent: false, assignedBy: '' })).toBe(
    '**- fix login** (Ada) is now **Done**, 100%.',
  );
  // The time stamp in column A is unchanged, because the update starts at column B.
  expect(sheet.rows[1]?.join()).toBe(
    '2026-12-01T08:00:00.000Z,Web,Ada,- fix login,100,Done,2,,High,FALSE,',
  );

  // Both forms are opened while the invoices task is in row 3, and are submitted only after it has
  // moved.
  const invoices = await opened('_delete', 1);
  const late = await opened('_row', 1);
  const added = { member: 'Bo', task: '=1+1', estimatedDays: 2.5, priority: 'Normal' };
  await run('add', added);
  expect(sheet.rows[3]?.slice(1).join()).toBe(',Bo,=1+1,0,New,2.5,,Normal,FALSE,');

  // The new row 2 pushes the login task to row 3 and the invoices task to row 4. Both open forms
  // still say row 3, which now holds another task.
  sheet.rows.splice(1, 0, ['', '', 'Cy', 'Came first']);
  const before = structuredClone(sheet.rows);
  const refused = 'The sheet has changed since and nothing was written';
  await expect(run('delete', invoices)).rejects.toThrow(refused);
  await expect(run('update', late)).rejects.toThrow(refused);
  // Here the text does match row 1, so only the rule that a row number is at least 2 can refuse
  // it.
  const headings = {
    member: 'Member',
    task: 'Task',
    rowIndex: 1,
    seenRow: HEADINGS.replaceAll(',', ' | '),
  };
  await expect(run('delete', headings)).rejects.toThrow(refused);
  // A form opened without a row has neither a number nor a text to compare.
  await expect(run('update', { member: 'Ada', task: 'New' })).rejects.toThrow(refused);
  expect(sheet.rows).toEqual(before);

  expect(await run('delete', await opened('_delete', 2))).toBe(
    '**Page invoices** (Ada) was deleted.',
  );
  expect(sheet.rows.map((row) => row[3])).toEqual(['Task', 'Came first', '- fix login', '=1+1']);
});

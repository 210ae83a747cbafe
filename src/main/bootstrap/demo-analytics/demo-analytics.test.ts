/*
 * Tests the samples from installation to use, with a temporary database and the real worker
 * programs. The first tests cover installing, installing again over changes and deletions, and a
 * connection that can't be stored. The last one runs the stored workflows step by step and then
 * reads the tasks straight from the sample database file. Each test that needs samples installs
 * them itself.
 */
import { DatabaseSync } from 'node:sqlite';

import { afterEach, expect, it } from 'vitest';

import { workflowSchema } from '#shared/workflow/workflow-schema';

import { dashboardService } from '../../dashboards/dashboard-service';
import { databaseSourceService } from '../../data-sources/database-source-service';
import { closeAllSessions } from '../../data-sources/session-pool';
import { useTemporaryDatabase } from '../../database/database.fixture';
import { dashboardRepo } from '../../database/repos/dashboard-repo';
import { workflowRepo } from '../../database/repos/workflow-repo';
import { apiIntegrationService } from '../../integrations/api-integration-service';
import { sampleContext } from '../../step-kit/step-context.fixture';
import { getStepHandler } from '../../steps/handlers';
import { useWorkerPrograms } from '../../workers/worker-programs.fixture';
import { installDemoAnalytics, refreshDemoAnalytics } from './demo-analytics';
import { demoConnectors } from './demo-connectors';
import { DEMO_DB_CONNECTION_ID } from './demo-dashboard-kit/sources';
import { demoDashboards } from './demo-dashboards';

const folder = useTemporaryDatabase();
// 'demo-data' is the thread that builds the sample file, so the tests work on generated data and
// not on a stub.
useWorkerPrograms(folder, {
  'demo-data': './demo-data/entry.ts',
  sqlite: './sqlite/entry.ts',
});
// Sessions left open would keep hold of a database file in the temporary folder.
afterEach(closeAllSessions);

it('installs everything, and brings the connection back at a start', async () => {
  // Nothing has been installed yet, so the setting is missing and the refresh must not create a
  // connection.
  await refreshDemoAnalytics();
  expect(databaseSourceService.list()).toEqual([]);

  const [first, second] = await Promise.all([installDemoAnalytics(), installDemoAnalytics()]);
  expect(first).toEqual({
    dashboards: demoDashboards().length,
    connectors: demoConnectors().length,
    database: true,
    failures: [],
  });
  // The very same object, not just an equal one: the second call joined the installation that was
  // running.
  expect(second).toBe(first);

  const { readOnly, ...stored } = databaseSourceService.find(DEMO_DB_CONNECTION_ID);
  expect(readOnly).toBe(false);
  // A read-only connection differs from what the samples need, so the next refresh has to write it
  // again.
  databaseSourceService.upsert({ ...stored, readOnly: true });
  await refreshDemoAnalytics();
  expect(databaseSourceService.get(DEMO_DB_CONNECTION_ID)).toMatchObject({ readOnly: false });
});

it('leaves alone what people have changed, and brings back what they have deleted', async () => {
  await installDemoAnalytics();
  const [mine, deleted] = demoDashboards();
  const [connector] = demoConnectors();
  if (!mine || !deleted || !connector?.id) throw new Error('There are no samples.');
  // Lets the clock move on, so that the edits below can't fall into the same millisecond as the
  // installation.
  await new Promise((resolve) => setTimeout(resolve, 2));
  dashboardRepo.upsert({ ...mine, name: 'Ours', definition: mine });
  apiIntegrationService.upsert({ ...connector, name: 'Our weather' });
  dashboardRepo.delete(deleted.id);

  // The edited samples are in these counts too, since skipping one is not a failure. The checks
  // after this show that they kept their new names.
  expect(await installDemoAnalytics()).toMatchObject({ dashboards: 12, connectors: 6 });
  expect(dashboardRepo.get(mine.id)).toMatchObject({ name: 'Ours' });
  expect(apiIntegrationService.get(connector.id)).toMatchObject({ name: 'Our weather' });
  expect(dashboardRepo.get(deleted.id)).toMatchObject({ name: deleted.name });
});

it('says what could not be installed, and installs the rest', async () => {
  const name = 'orvane analytics demo (sqlite)';
  // Takes the name of the sample connection, in other capitals, under another id. Storing the
  // sample connection is then expected to fail.
  databaseSourceService.upsert({ name, engine: 'sqlite', filePath: 'other.db' });
  const { database, connectors, failures } = await installDemoAnalytics();
  expect({ database, connectors }).toEqual({ database: false, connectors: 6 });
  expect(failures[0]).toBe('The sample database could not be created.');
  // The database failure is added first, and the connectors and task apps add none, so the second
  // entry comes from the first dashboard that reads from the missing connection.
  expect(failures[1]).toContain(`not installed — it reads from ‘${DEMO_DB_CONNECTION_ID}’`);
  expect(dashboardService.get(demoDashboards()[0]?.id ?? '')).toBeNull();
});

/** Runs the workflow of an app, and gives the task that it is about. */
async function runApp(workflowId: string, params: Record<string, unknown>, key: string) {
  // All steps share one context, so a later step can use the results of an earlier one. They run
  // strictly in the stored order, without the engine around them.
  const stored = JSON.parse(workflowRepo.get(workflowId)?.jsonContent ?? '');
  const context = sampleContext();
  Object.assign(context.bag.input.params, params);
  for (const step of workflowSchema.parse(stored).steps) {
    await (await getStepHandler(step.type)).execute(step, context);
  }
  const [task] = sampleRows(`SELECT * FROM dev_tasks WHERE task_key = '${key}'`);
  return { summary: context.bag.results.summary, task };
}

/**
 * Opens the file directly, apart from the connection under test, and closes it again before the
 * next workflow writes to it.
 */
function sampleRows(sql: string) {
  const { filePath = '' } = databaseSourceService.find(DEMO_DB_CONNECTION_ID);
  const file = new DatabaseSync(filePath, { readOnly: true });
  const rows = file.prepare(sql).all();
  file.close();
  return rows;
}

it('adds and updates tasks of the sample team', async () => {
  await installDemoAnalytics();
  // The number starts at the fifth character, after 'ORV-'. Without the CAST the keys would be
  // compared as text, and '99' would come out above '100'. The new task is expected to get the
  // next number.
  const [last] = sampleRows('SELECT max(CAST(substr(task_key, 5) AS INTEGER)) AS n FROM dev_tasks');
  const key = `ORV-${Number(last?.n) + 1}`;
  const added = await runApp(
    'seed-demo-wf-add-dev-task',
    { title: "Don't break", assignee: 'Omar', type: 'Bug', priority: 'Low', story_points: 3 },
    key,
  );
  expect(added.summary).toBe("**Don't break** added to the current sprint for **Omar**.");
  expect(added.task).toMatchObject({
    title: "Don't break",
    status: 'To Do',
    estimate_hours: 12,
    due_date: null,
    user_edited: 1,
  });

  // The given values come last, so a call can replace the key as well, as the final check does.
  const update = (values: Record<string, unknown>) =>
    runApp(
      'seed-demo-wf-update-dev-task',
      { task_key: key, title: 'Mend it', assignee: 'Lina', priority: 'High', ...values },
      key,
    );
  // Progress of 150 is cut to 100, a due date in the past makes an open task overdue, and leaving
  // 'To Do' sets the start.
  expect(
    (await update({ status: 'Blocked', progress: 150, due_date: '2020-01-01' })).task,
  ).toMatchObject({ progress: 100, is_overdue: 1, started_at: expect.any(String) });
  // Done overrules both the 40 and the old due date. The task was started a moment ago, so its
  // cycle time is within 0.05 days of zero.
  expect(
    (await update({ status: 'Done', progress: 40, due_date: '2020-01-01' })).task,
  ).toMatchObject({ progress: 100, is_overdue: 0, cycle_days: expect.closeTo(0, 1) });
  // Going back to 'To Do' has to clear the dates of the earlier run, and -5 is raised to 0.
  expect((await update({ status: 'To Do', progress: -5, due_date: '' })).task).toMatchObject({
    progress: 0,
    started_at: null,
    completed_at: null,
    cycle_days: null,
  });
  // No task has this key, and the workflow has to say so instead of updating nothing in silence.
  await expect(update({ task_key: 'ORV-1', status: 'Done', progress: 1 })).rejects.toThrow(
    'Missing required field: a task with this key',
  );
});

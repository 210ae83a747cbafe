/*
 * Brings the task tracker into a profile in two stages, each with its own stored version. The apps
 * are installed first and need no connector. The dashboards follow once the connector they read
 * from is there, and until then each start tries again. A spreadsheet id found in the stored
 * widgets is carried over into the new definitions. Errors are logged and not passed on, so the
 * seeding that follows still runs.
 */
import { describeRequirements } from '#shared/dashboards/connector-requirements';
import { validateDashboard } from '#shared/dashboards/validate-dashboard';

import { createLogger } from '../../core/logger';
import { missingDashboardConnectors } from '../../dashboards/sources/installed-connectors';
import { dashboardRepo } from '../../database/repos/dashboard-repo';
import { settingsRepo } from '../../database/repos/settings-repo';
import { installTaskTrackerApps } from './task-apps';
import { SPREADSHEET_ID_PLACEHOLDER } from './task-sheet';
import {
  TASK_TRACKER_ANALYTICS_ID,
  TASK_TRACKER_ID,
  taskTrackerAnalyticsDashboard,
  taskTrackerDashboard,
} from './tracker-dashboards';

/**
 * Both keys are compared with this one value, so changing it makes the apps and the dashboards due
 * again.
 */
const TASK_TRACKER_DASHBOARD_VERSION = 'v11';
const TASK_TRACKER_DASHBOARD_KEY = 'seed.taskTrackerDashboardVersion';
/**
 * Kept apart from the dashboards' key, so that starts without the connector do not install the
 * apps again.
 */
const TASK_TRACKER_APPS_KEY = 'seed.taskTrackerAppsVersion';

const log = createLogger('curated-dashboards');

/** Stores the apps at once, and the dashboards at the first start that finds their connector. */
export function seedTaskTrackerDashboard(): void {
  if (settingsRepo.get(TASK_TRACKER_DASHBOARD_KEY) === TASK_TRACKER_DASHBOARD_VERSION) return;
  try {
    if (settingsRepo.get(TASK_TRACKER_APPS_KEY) !== TASK_TRACKER_DASHBOARD_VERSION) {
      installTaskTrackerApps();
      settingsRepo.set(TASK_TRACKER_APPS_KEY, TASK_TRACKER_DASHBOARD_VERSION);
    }
    // The dashboards' version stays unstored here, which is what makes the next start try again.
    if (!storeDashboards()) return;
    settingsRepo.set(TASK_TRACKER_DASHBOARD_KEY, TASK_TRACKER_DASHBOARD_VERSION);
    log.info(
      'Seeded the Task Tracker and Task Tracker Analytics dashboards, and their Update Task Status / Add Task / Delete Task companion apps.',
    );
  } catch (error) {
    log.warn('Could not seed the Task Tracker dashboard', { error });
  }
}

/** Whether their connector is installed. */
function storeDashboards(): boolean {
  // This has to be read before the upserts below replace the widgets that hold it.
  const spreadsheetId = recoverConfiguredSpreadsheetId();
  const dashboards = [
    taskTrackerDashboard(spreadsheetId),
    taskTrackerAnalyticsDashboard(spreadsheetId),
  ];
  // Both dashboards are checked together, so a missing connector holds back the two of them.
  const missing = missingDashboardConnectors({
    widgets: dashboards.flatMap(({ widgets }) => widgets),
  });
  if (missing.length > 0) {
    log.info(
      `Task Tracker dashboards not installed yet: they read from ${describeRequirements(missing)}, which is not installed. Install it from the Connector Gallery and they are added on the next start.`,
    );
    return false;
  }
  for (const dashboard of dashboards) {
    // If the second dashboard fails here, the first is already stored, but the version is not, and
    // the next start writes both again.
    const { valid, errors, sanitized } = validateDashboard(dashboard);
    if (!valid) {
      throw new Error(
        `"${dashboard.name}" dashboard failed its own validation: ${errors.join(' ')}`,
      );
    }
    const { id, name, category } = sanitized;
    dashboardRepo.upsert({ id, name, category, definition: sanitized });
  }
  return true;
}

/** The spreadsheet that the user has named in a widget: a new version keeps it. */
function recoverConfiguredSpreadsheetId(): string | undefined {
  // The tracker is searched before the analytics. Widgets without an id, blank ids and the
  // placeholder are passed over. With nothing left the result is undefined, and the builders'
  // default parameter puts the placeholder in.
  return [TASK_TRACKER_ID, TASK_TRACKER_ANALYTICS_ID]
    .flatMap((id) => dashboardRepo.get(id)?.widgets ?? [])
    .map(({ dataSource }) => dataSource.parameters['spreadsheetId'])
    .filter((id) => typeof id === 'string')
    .find((id) => id.trim() && id !== SPREADSHEET_ID_PLACEHOLDER);
}

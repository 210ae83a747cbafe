/*
 * Installs the sample database, connectors, task apps and dashboards, and keeps the database fresh
 * afterwards. The order matters: dashboards are stored last, because each is checked against the
 * connectors that are installed by then. Failures are gathered as sentences and don't stop the
 * rest. A setting remembers that an installation took place, and refreshDemoAnalytics does nothing
 * without it.
 */
import { join } from 'node:path';

import { describeRequirements } from '#shared/dashboards/connector-requirements';
import type { DashboardDefinition } from '#shared/dashboards/definition';
import { validateDashboard } from '#shared/dashboards/validate-dashboard';
import { messageOf } from '#shared/errors';
import type { SampleInstallation } from '#shared/records/dashboard';

import { createLogger } from '../../core/logger';
import { getAppPaths } from '../../core/paths';
import { missingDashboardConnectors } from '../../dashboards/sources/installed-connectors';
import { databaseSourceService } from '../../data-sources/database-source-service';
import { dashboardRepo } from '../../database/repos/dashboard-repo';
import { settingsRepo } from '../../database/repos/settings-repo';
import { apiIntegrationService } from '../../integrations/api-integration-service';
import { countAsUntouched, isChanged } from '../built-in-app';
import { ensureDemoDatabase } from './data/demo-database';
import { DEMO_DB_CONNECTION_ID } from './demo-dashboard-kit/sources';

/**
 * refreshDemoAnalytics only asks whether this setting has a value; it doesn't compare the version.
 */
const DEMO_ANALYTICS_KEY = 'seed.demoAnalyticsVersion';
const DEMO_ANALYTICS_VERSION = 'v1';

const log = createLogger('demo-analytics');

/**
 * Set only while an installation runs.
 */
let installing: Promise<SampleInstallation> | undefined;

/**
 * Stores all samples, in place of those that are there and that nobody has changed. What fails leaves
 * the rest alone, and is told in a sentence. Whoever asks while it runs gets the same answer.
 */
export function installDemoAnalytics(): Promise<SampleInstallation> {
  // Cleared on success and on failure alike, so the next call after the end installs again instead
  // of getting the old answer.
  installing ??= install().finally(() => (installing = undefined));
  return installing;
}

async function install(): Promise<SampleInstallation> {
  const failures: string[] = [];
  // Works only for a store function that is synchronous: the error of a promise would slip past
  // the catch. An early return counts as success, so samples that people have changed are still
  // part of the counts.
  const attempt = (name: string, store: () => void): boolean => {
    try {
      store();
      return true;
    } catch (error) {
      failures.push(`${name}: ${messageOf(error)}`);
      return false;
    }
  };

  // No start needs them.
  const [{ demoConnectors }, { demoDashboards }, { installDevTaskApps }] = await Promise.all([
    import('./demo-connectors'),
    import('./demo-dashboards'),
    import('./engineering/task-apps'),
  ]);
  // Has to be finished before the dashboards, which are refused when their connection is missing.
  const database = await registerDemoDatabase();
  if (!database) failures.push('The sample database could not be created.');
  const connectors = demoConnectors().filter((connector) =>
    attempt(connector.name, () => {
      if (connector.id && isChanged('api_integrations', connector.id)) return;
      const { id } = apiIntegrationService.upsert(connector);
      // Marks the state just written as the untouched one. Without it, the next installation could
      // take this write for somebody's change and skip the connector.
      countAsUntouched('api_integrations', id);
    }),
  );
  attempt('Task apps', installDevTaskApps);
  const dashboards = demoDashboards().filter((dashboard) =>
    attempt(dashboard.name, () => storeDashboard(dashboard)),
  );
  // Set even when something failed, so a later refresh tries the database again.
  settingsRepo.set(DEMO_ANALYTICS_KEY, DEMO_ANALYTICS_VERSION);
  const counts = { dashboards: dashboards.length, connectors: connectors.length };
  log.info('Demo analytics installed', { ...counts, failures: failures.length });
  return { ...counts, database, failures };
}

function storeDashboard(dashboard: DashboardDefinition): void {
  // Comes before the checks, so a dashboard that people have changed is never reported as a
  // failure.
  if (isChanged('dashboards', dashboard.id)) return;
  const missing = missingDashboardConnectors(dashboard);
  if (missing.length > 0) {
    // The sentence starts in lower case because attempt puts the name of the dashboard and a colon
    // in front of it.
    throw new Error(
      `not installed — it reads from ${describeRequirements(missing)}, which is not installed. Install it from the Connector Gallery, then install the samples again.`,
    );
  }
  const { valid, errors, sanitized } = validateDashboard(dashboard);
  if (!valid) throw new Error(errors.join(' '));
  const { id, name, category } = sanitized;
  // Stores the sanitized definition, not the one that was passed in.
  dashboardRepo.upsert({ id, name, category, definition: sanitized });
  countAsUntouched('dashboards', id);
}

/** Whether the sample database is there, with a connection that also takes changes. Never fails. */
async function registerDemoDatabase(): Promise<boolean> {
  try {
    const filePath = await ensureDemoDatabase(join(getAppPaths().data, 'demo'));
    if (!filePath) return false;
    const stored = databaseSourceService.get(DEMO_DB_CONNECTION_ID);
    // A connection that already fits is not written again. readOnly has to be exactly false, since
    // the task apps write to this database; a missing connection or another path also leads to the
    // upsert.
    const isRight =
      stored?.engine === 'sqlite' && stored.filePath === filePath && stored.readOnly === false;
    if (!isRight) {
      databaseSourceService.upsert({
        id: DEMO_DB_CONNECTION_ID,
        name: 'Orvane Analytics Demo (SQLite)',
        engine: 'sqlite',
        filePath,
        readOnly: false,
      });
    }
    return true;
  } catch (error) {
    log.warn('Demo analytics database could not be registered', { error: messageOf(error) });
    return false;
  }
}

/** Once the samples are installed, their data is made anew on each new day. */
export async function refreshDemoAnalytics(): Promise<void> {
  // With the setting there, this also repairs a connection that was deleted or altered. The result
  // is ignored, as registerDemoDatabase logs its own failures.
  if (settingsRepo.get(DEMO_ANALYTICS_KEY)) await registerDemoDatabase();
}

import { badges } from '../demo-dashboard-kit/formats';
import { queryFilter } from '../demo-dashboard-kit/filters';
import { matches, sql } from '../demo-dashboard-kit/sources';

// What the engineering dashboards share: their filters, and conditions that follow these.

export const ENGINEERING_DELIVERY_ID = 'seed-demo-engineering-delivery';
export const DEVELOPER_ANALYTICS_ID = 'seed-demo-developer-analytics';
export const LOGS_DASHBOARD_ID = 'seed-demo-app-logs';

const ACTIVE_SPRINT = "(SELECT id FROM sprints WHERE status = 'Active')";

/** The tasks of the chosen sprint. With none chosen, those of all. */
export const SPRINT = `
  CASE '{{filters.sprint}}'
    WHEN '' THEN 1
    WHEN 'current' THEN sprint_id = ${ACTIVE_SPRINT}
    ELSE sprint = '{{filters.sprint}}'
  END`;

/** The id of one sprint: the chosen one, or else the active one. */
export const ONE_SPRINT = `
  coalesce((SELECT id FROM sprints WHERE name = '{{filters.sprint}}'), ${ACTIVE_SPRINT})`;

/** The tasks of the chosen developers. */
export const DEV = matches('assignee', 'developer');

export const sprintFilter = () =>
  queryFilter(
    'sprint',
    'Sprint',
    sql(`
      SELECT value, label FROM (
        SELECT 'current' AS value, 'Current sprint' AS label, 1000 AS place
        UNION ALL SELECT name, name || ' · ' || status, id FROM sprints
      ) ORDER BY place DESC`),
    'value',
    'label',
    'current',
  );

export const developerFilter = () =>
  queryFilter(
    'developer',
    'Developer',
    sql('SELECT name AS developer FROM team_members ORDER BY name'),
    'developer',
  );

export const TASK_STATUS = badges({
  Done: 'success',
  'In Progress': 'info',
  'In Review': 'warning',
  'To Do': 'neutral',
  Blocked: 'danger',
});

export const PRIORITY = badges({
  Critical: 'danger',
  High: 'warning',
  Medium: 'info',
  Low: 'neutral',
});

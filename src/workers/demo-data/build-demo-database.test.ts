/*
 * Builds the whole demo database in memory for chosen moments and checks it with SQL. One list of
 * conditions describes rows that must not exist, and a table of sizes bounds the row counts.
 * Further tests hold the random sequence, the repeatability of a build and the borders of the
 * seasons, since the generated rows rest on these.
 */
import { DatabaseSync } from 'node:sqlite';

import { expect, test } from 'vitest';

import { buildDemoDatabase } from './build-demo-database';
import { season } from './business/season';
import { isoTime } from './local-time';
import { Rng } from './random';

function build(now: Date) {
  const db = new DatabaseSync(':memory:');
  buildDemoDatabase(db, now, 'stamp');
  return db;
}

/**
 * The text goes into the SQL as it is, so it may be a table name or a name with a WHERE clause.
 */
const count = (db: DatabaseSync, from: string): number =>
  Number(db.prepare(`SELECT count(*) AS n FROM ${from}`).get()?.n);

// A different sequence would change the generated data while the checks on sense and size could
// still pass.
test('the sequence of a seed is the published one', () => {
  const rng = new Rng(1);
  expect([rng.float(), rng.float()]).toEqual([0.6270739405881613, 0.002735721180215478]);
});

/** Rows that would make no sense, whenever the data is made. */
const IMPOSSIBLE = [
  `dev_tasks WHERE started_at > :now OR created_at > :now OR completed_at > :now`,
  `dev_tasks WHERE created_at > started_at OR started_at > completed_at OR cycle_days < 0`,
  `dev_tasks WHERE (status = 'Done') <> (completed_at IS NOT NULL AND progress = 100)`,
  `dev_tasks WHERE is_overdue <> (status <> 'Done' AND due_date < :today)`,
  `dev_tasks WHERE task_key <> 'ORV-' || (100 + id)`,
  `sprints s WHERE committed_points <> (SELECT sum(story_points) FROM dev_tasks WHERE sprint_id = s.id)`,
  `sprints WHERE (status = 'Active') <> (:today BETWEEN start_date AND end_date)`,
  `sprints WHERE name <> 'Sprint ' || (39 + id)`,
  `dev_activity WHERE strftime('%w', day) IN ('5', '6') OR day > :today OR focus_hours < 0`,
  `saudi_sales WHERE sale_date > :today OR revenue_sar <= 0 OR city IS NULL`,
  `app_logs WHERE ts > :now OR length(trace_id) <> 8 OR latency_ms < 4`,
  `app_logs WHERE service = 'payments' AND level = 'ERROR' AND message NOT LIKE 'Upstream%'
    AND ts BETWEEN date(:today, '-1 day') || 'T14:10:00' AND date(:today, '-1 day') || 'T15:30:00'`,
  `infra_metrics WHERE ts > :now OR (status <> 'Degraded' AND role = 'API'
    AND ts BETWEEN date(:today, '-1 day') || 'T14:00:00' AND date(:today, '-1 day') || 'T15:30:00')`,
  `incidents WHERE resolved_at > :now OR acknowledged_at < opened_at`,
  `crm_deals WHERE closed_at > :today OR (closed_at IS NULL) = (stage LIKE 'Closed%') OR days_open < 0`,
  `support_tickets WHERE resolved_at > :now OR (csat IS NOT NULL AND resolved_at IS NULL)`,
  `finance_transactions WHERE txn_date > :today OR amount_sar <= 0`,
  `deployments WHERE deployed_at > :now OR length(commit_sha) <> 7`,
];

// Months count from zero, so 8 is September. The moments are chosen for their edges: just after
// midnight there is hardly any "today" to fill, and 1 March 2028 follows a leap day.
test.each([
  ['any day', new Date(2026, 8, 25, 15, 30, 20)],
  ['the first minutes of a sprint', new Date(2026, 8, 13, 0, 5)],
  ['the first day of a month, in a year without known feasts', new Date(2028, 2, 1, 9)],
])('the data makes sense on %s', (_, now) => {
  const db = build(now);
  const time = isoTime(now);
  // Times are compared as ISO texts, whose first ten characters are the day.
  const values = { now: time, today: time.slice(0, 10) };
  const wrong = IMPOSSIBLE.flatMap((rows) => {
    // One offending row is enough to fail, and it shows up in the message of the assertion.
    const statement = db.prepare(`SELECT * FROM ${rows} LIMIT 1`);
    // Some conditions use just one of :now and :today, or neither. Without this, node:sqlite
    // throws on a name that the statement does not have.
    statement.setAllowUnknownNamedParameters(true);
    return statement.all(values);
  });
  expect(wrong).toEqual([]);

  // The least and the most rows of each table. Finance, for example, has 49 to 58 rows a month
  // before growth; over 26 months, with 156 more from growing subscriptions, that is 1430 to 1664.
  // Its budget has 26 months times 4 cost centres, so exactly 104.
  const sizes = {
    team_members: [3, 3],
    sprints: [8, 8],
    dev_tasks: [162, 210],
    dev_activity: [220, 260],
    saudi_sales: [771 * 26, 771 * 34],
    sales_targets: [320, 351],
    app_logs: [19_000, 25_000],
    incidents: [47, 47],
    crm_deals: [520, 520],
    support_tickets: [620, 620],
    finance_transactions: [1400, 1750],
    finance_budget: [104, 104],
    infra_metrics: [13 * 24 * 8, 14 * 24 * 8 + 8],
    deployments: [120, 120],
    vision2030_targets: [8, 8],
  };
  for (const [table, [least, most]] of Object.entries(sizes)) {
    const rows = count(db, table);
    expect(rows, table).toBeGreaterThanOrEqual(least!);
    expect(rows, table).toBeLessThanOrEqual(most!);
  }
});

test('the same moment gives the same data', () => {
  const now = new Date(2026, 8, 25, 15, 30);
  const [one, other] = [build(now), build(now)];
  // The last tables depend on every draw before them.
  for (const table of ['deployments', 'infra_metrics', 'dev_tasks']) {
    const rows = `SELECT * FROM ${table}`;
    // Rows are compared in order and with their values, so one extra or missing draw in an earlier
    // generator shows here.
    expect(one.prepare(rows).all()).toEqual(other.prepare(rows).all());
  }
});

// The pairs of neighbouring days hold the borders: the lift rises from the 19th to the 20th day of
// Ramadan, and the feast ends after its fourth day. Where two seasons overlap, one must win.
test.each([
  ['the 19th day of Ramadan', new Date(2026, 2, 8), 'Ramadan', 1.25],
  ['the 20th day of Ramadan', new Date(2026, 2, 9), 'Ramadan', 1.7],
  ['the fourth day after it', new Date(2026, 2, 23), 'Eid al-Fitr', 1.6],
  ['the fifth day after it', new Date(2026, 2, 24), 'Regular', 1],
  ['the last day of the feast', new Date(2026, 4, 30), 'Eid al-Adha', 1.4],
  ['a day with two seasons', new Date(2026, 7, 15), 'Back to School', 1.2],
  ['a leap day', new Date(2028, 1, 29), 'Riyadh Season', 1.1],
])('%s has its season', (_, day, name, lift) => {
  expect(season(day)).toEqual({ name, lift });
});

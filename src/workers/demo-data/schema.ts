/** Raise it with every change of the tables or of what they hold: existing files are made anew. */
export const DEMO_DATABASE_SCHEMA_VERSION = 6;

/**
 * Days, months and times are local, as "2026-09-25", "2026-09" and "2026-09-25T14:10:00": as texts
 * they sort like the moments that they name.
 */
export const SCHEMA = `
CREATE TABLE demo_meta (key TEXT PRIMARY KEY, value TEXT);
CREATE TABLE team_members (
  id INTEGER PRIMARY KEY, name TEXT NOT NULL, role TEXT, email TEXT, color TEXT,
  capacity_hours INTEGER, joined_on TEXT
);
CREATE TABLE sprints (
  id INTEGER PRIMARY KEY, name TEXT, start_date TEXT, end_date TEXT, status TEXT, goal TEXT,
  committed_points INTEGER, completed_points INTEGER
);
CREATE TABLE dev_tasks (
  id INTEGER PRIMARY KEY, task_key TEXT, title TEXT, type TEXT, priority TEXT, status TEXT,
  assignee TEXT, sprint TEXT, sprint_id INTEGER, component TEXT, story_points INTEGER,
  estimate_hours REAL, spent_hours REAL, progress INTEGER, created_at TEXT, started_at TEXT,
  completed_at TEXT, due_date TEXT, cycle_days REAL, is_overdue INTEGER, reopened INTEGER,
  user_edited INTEGER NOT NULL DEFAULT 0
);
CREATE TABLE dev_activity (
  id INTEGER PRIMARY KEY, day TEXT, member TEXT, commits INTEGER, prs_opened INTEGER,
  prs_merged INTEGER, reviews INTEGER, lines_added INTEGER, lines_removed INTEGER,
  hours_logged REAL, focus_hours REAL, meeting_hours REAL
);
CREATE TABLE saudi_sales (
  id INTEGER PRIMARY KEY, sale_date TEXT, region TEXT, city TEXT, sector TEXT, channel TEXT,
  payment_method TEXT, customer_type TEXT, orders INTEGER, units INTEGER, revenue_sar REAL,
  cost_sar REAL, vat_sar REAL, discount_sar REAL, returns_sar REAL, season TEXT
);
CREATE TABLE sales_targets (month TEXT, region TEXT, target_sar REAL);
CREATE TABLE app_logs (
  id INTEGER PRIMARY KEY, ts TEXT, level TEXT, service TEXT, environment TEXT, host TEXT,
  endpoint TEXT, method TEXT, status_code INTEGER, latency_ms INTEGER, message TEXT,
  trace_id TEXT, region TEXT
);
CREATE TABLE incidents (
  id INTEGER PRIMARY KEY, incident_key TEXT, title TEXT, severity TEXT, service TEXT, status TEXT,
  owner TEXT, opened_at TEXT, acknowledged_at TEXT, resolved_at TEXT, mtta_min REAL, mttr_min REAL,
  root_cause TEXT, customers_affected INTEGER
);
CREATE TABLE crm_deals (
  id INTEGER PRIMARY KEY, deal_name TEXT, company TEXT, industry TEXT, region TEXT, owner TEXT,
  stage TEXT, stage_rank INTEGER, furthest_stage_rank INTEGER, amount_sar REAL,
  probability INTEGER, weighted_sar REAL, source TEXT, product TEXT, created_at TEXT,
  expected_close TEXT, closed_at TEXT, days_open INTEGER
);
CREATE TABLE support_tickets (
  id INTEGER PRIMARY KEY, ticket_key TEXT, subject TEXT, customer TEXT, channel TEXT,
  category TEXT, priority TEXT, status TEXT, agent TEXT, language TEXT, created_at TEXT,
  first_response_min REAL, resolved_at TEXT, resolution_hours REAL, csat INTEGER,
  sla_breached INTEGER
);
CREATE TABLE finance_transactions (
  id INTEGER PRIMARY KEY, txn_date TEXT, type TEXT, category TEXT, cost_center TEXT,
  counterparty TEXT, amount_sar REAL, vat_sar REAL, status TEXT, payment_method TEXT
);
CREATE TABLE finance_budget (month TEXT, cost_center TEXT, budget_sar REAL);
CREATE TABLE infra_metrics (
  id INTEGER PRIMARY KEY, ts TEXT, host TEXT, role TEXT, datacenter TEXT, cpu_pct REAL,
  mem_pct REAL, disk_pct REAL, net_in_mbps REAL, net_out_mbps REAL, requests INTEGER,
  error_rate REAL, p95_latency_ms REAL, status TEXT
);
CREATE TABLE deployments (
  id INTEGER PRIMARY KEY, service TEXT, version TEXT, environment TEXT, deployed_at TEXT,
  deployed_by TEXT, status TEXT, duration_sec INTEGER, commit_sha TEXT, change_summary TEXT
);
CREATE TABLE vision2030_targets (
  id INTEGER PRIMARY KEY, pillar TEXT, target TEXT, measure TEXT, goal TEXT
);
CREATE INDEX idx_tasks_assignee ON dev_tasks (assignee);
CREATE INDEX idx_activity_day ON dev_activity (day);
CREATE INDEX idx_sales_date ON saudi_sales (sale_date);
CREATE INDEX idx_sales_region ON saudi_sales (region);
CREATE INDEX idx_logs_ts ON app_logs (ts);
CREATE INDEX idx_logs_level ON app_logs (level);
CREATE INDEX idx_fin_date ON finance_transactions (txn_date);
CREATE INDEX idx_infra_ts ON infra_metrics (ts);
`;

/*
 * Defines a finance dashboard over the sample tables `finance_transactions` and `finance_budget`,
 * with the SQL of its widgets built from shared fragments. The cards, charts and ledger follow the
 * chosen period, while the two budget widgets go by today's date and ignore it. The cost center
 * filter reaches them all. Sums are written once as fragments, so profit means the same on the
 * cards and in the monthly chart. The fragments must stay above the widgets, whose statements are
 * built as the module loads.
 */
import type { DashboardDefinition } from '#shared/dashboards/definition';

import { crossFilter } from '../demo-dashboard-kit/actions';
import { dashboard, type WidgetSpec } from '../demo-dashboard-kit/dashboard';
import { periodFilter } from '../demo-dashboard-kit/filters';
import { badges, col, PCT, SAR } from '../demo-dashboard-kit/formats';
import { d, m } from '../demo-dashboard-kit/query';
import { inPeriod, matches, sql } from '../demo-dashboard-kit/sources';
import { amount, columnFilter } from './columns';
import { comparedCard, periodKpiSql, ratioKpiSql } from './compared-card';

const FINANCE_ID = 'seed-demo-finance';

/**
 * Names the column without a table, because the same condition is used on transactions and on
 * budgets.
 */
const CHOSEN = matches('cost_center', 'cost_center');
/**
 * Ends inside a WHERE clause, so widgets add their own conditions with `AND`.
 */
const TRANSACTIONS = `finance_transactions WHERE ${inPeriod('txn_date')} AND ${CHOSEN}`;
/**
 * Without an ELSE, other rows give NULL, which `sum` skips. If no row is income, the result is
 * NULL and not 0.
 */
const INCOME = "sum(CASE type WHEN 'Income' THEN amount_sar END)";
const EXPENSES = "sum(CASE type WHEN 'Expense' THEN amount_sar END)";
/**
 * Amounts are stored without a sign, and the type decides it: income of 150 and expenses of 30
 * give 120. Any type other than Income is subtracted.
 */
const NET_PROFIT = "sum(CASE type WHEN 'Income' THEN amount_sar ELSE -amount_sar END)";

const TXN_TYPE = badges({ Income: 'success', Expense: 'neutral' });
const TXN_STATUS = badges({ Reconciled: 'success', Posted: 'info', Pending: 'warning' });

/** The books of a company. */
export const financeDashboard = (): DashboardDefinition =>
  dashboard(
    {
      id: FINANCE_ID,
      name: 'Finance Overview (SAR)',
      description:
        'Income, expenses, profit, budget utilisation and VAT position for a Riyadh software company — GOSI, WPS payroll and ZATCA-ready.',
      category: 'Finance',
      tags: ['sample', 'finance', 'vat', 'sql'],
      filters: [
        periodFilter('12m'),
        columnFilter('cost_center', 'Cost center', 'finance_transactions'),
      ],
    },
    [
      [income, expenses, netProfit, netMargin],
      [vatAndCash],
      [byMonth, budgetUsed],
      [categories, costCenters],
      [budgets, ledger],
    ],
  );

/**
 * Income adds up over days, so the statement gives a row for each day with bookings, and the
 * metric sums them: 100 on 1 March and 50 on 31 March show as 150. The same rows draw the
 * sparkline.
 */
const income = comparedCard({
  id: 'fin-income',
  title: 'Income',
  statement: periodKpiSql('finance_transactions', 'txn_date', INCOME, CHOSEN),
  display: {
    icon: 'arrow-down',
    valueFormatting: SAR,
    colorTheme: 'success',
    kpiShowSparkline: true,
  },
});

/**
 * Spending less is better, so the comparison is turned round. If nothing was spent in the period
 * before, there is no previous value to compare with.
 */
const expenses = comparedCard({
  id: 'fin-expense',
  title: 'Expenses',
  statement: periodKpiSql('finance_transactions', 'txn_date', EXPENSES, CHOSEN),
  display: {
    icon: 'arrow-up',
    valueFormatting: SAR,
    colorTheme: 'warning',
    kpiShowSparkline: true,
    kpiLowerIsBetter: true,
  },
});

/**
 * Takes both periods as two values in a single row, so there are no daily rows to draw a sparkline
 * from. A result of exactly 0 is not marked as a loss.
 */
const netProfit = comparedCard({
  id: 'fin-net',
  title: 'Net profit',
  statement: ratioKpiSql('finance_transactions', 'txn_date', NET_PROFIT, CHOSEN),
  display: {
    icon: 'coin',
    valueFormatting: SAR,
    thresholds: [{ operator: 'less_than', value: 0, statusVariant: 'danger', badgeLabel: 'Loss' }],
  },
});

/**
 * The margin is worked out over the whole period, as daily margins can't be summed. Profit of 120
 * on income of 150 gives 80; without income the result is NULL. From 0 up to and including 20,
 * neither badge applies.
 */
const netMargin = comparedCard({
  id: 'fin-margin',
  title: 'Net margin',
  statement: ratioKpiSql(
    'finance_transactions',
    'txn_date',
    `100.0 * ${NET_PROFIT} / nullif(${INCOME}, 0)`,
    CHOSEN,
  ),
  display: {
    icon: 'chart',
    valueFormatting: PCT,
    thresholds: [
      { operator: 'less_than', value: 0, statusVariant: 'danger', badgeLabel: 'Negative' },
      { operator: 'greater_than', value: 20, statusVariant: 'success', badgeLabel: 'Healthy' },
    ],
  },
});

/**
 * Each transaction becomes a row with its amount in the columns it belongs to and 0 in the others,
 * and the metrics add the columns up. Net VAT is thus output less input VAT. Status matters only
 * to the receivables and payables, so VAT includes pending transactions.
 */
const vatAndCash: WidgetSpec = {
  id: 'fin-vat',
  type: 'kpi_grid',
  title: 'VAT (15%) & cash position',
  subtitle: 'For the selected period',
  w: 12,
  h: 2,
  source: sql(`
    SELECT CASE type WHEN 'Income' THEN vat_sar ELSE 0 END AS output_vat,
      CASE type WHEN 'Expense' THEN vat_sar ELSE 0 END AS input_vat,
      CASE type WHEN 'Income' THEN vat_sar ELSE -vat_sar END AS net_vat,
      CASE WHEN type = 'Income' AND status = 'Pending' THEN amount_sar ELSE 0 END AS receivables,
      CASE WHEN type = 'Expense' AND status = 'Pending' THEN amount_sar ELSE 0 END AS payables
    FROM ${TRANSACTIONS}`),
  query: {
    metricFields: [
      m('output_vat', 'sum', 'Output VAT'),
      m('input_vat', 'sum', 'Input VAT'),
      m('net_vat', 'sum', 'Net VAT payable'),
      m('receivables', 'sum', 'Pending receivables'),
      m('payables', 'sum', 'Pending payables'),
    ],
  },
  display: { valueFormatting: SAR },
};

/**
 * The first seven characters of the date are year and month, such as 2025-03, which sort correctly
 * as text. A month without transactions has no row. Net profit is drawn against the right axis,
 * the other two against the left.
 */
const byMonth: WidgetSpec = {
  id: 'fin-trend',
  type: 'combo_chart',
  title: 'Income vs expenses',
  subtitle: 'Monthly, with net profit',
  w: 8,
  h: 4,
  source: sql(`
    SELECT substr(txn_date, 1, 7) AS month, ${INCOME} AS income, ${EXPENSES} AS expenses,
      ${NET_PROFIT} AS net
    FROM ${TRANSACTIONS} GROUP BY month ORDER BY month`),
  query: {
    metricFields: [
      m('income', 'sum', 'Income', { axis: 'left' }),
      m('expenses', 'sum', 'Expenses', { axis: 'left' }),
      m('net', 'sum', 'Net profit', { axis: 'right' }),
    ],
    dimensionFields: [d('month')],
  },
  display: { valueFormatting: SAR },
};

/**
 * Compares this month's expenses with its budget, by the local clock. `total` gives 0 where `sum`
 * would give NULL, so a month without spending shows 0, but one without a budget shows no value.
 * Spending 45 of 50 gives 90, still in the green. The scale runs to 130 so that overspending stays
 * visible.
 */
const budgetUsed: WidgetSpec = {
  id: 'fin-budget-gauge',
  type: 'gauge',
  title: 'Budget used this month',
  subtitle: 'Spend vs monthly budget',
  w: 4,
  h: 4,
  source: sql(`
    WITH today AS (SELECT strftime('%Y-%m', 'now', 'localtime') AS month)
    SELECT round(
      100.0 * (SELECT total(amount_sar) FROM finance_transactions
          WHERE type = 'Expense' AND substr(txn_date, 1, 7) = today.month AND ${CHOSEN})
        / nullif((SELECT sum(budget_sar) FROM finance_budget
          WHERE month = today.month AND ${CHOSEN}), 0), 1
    ) AS used
    FROM today`),
  query: { metricFields: [m('used')] },
  display: {
    valueFormatting: PCT,
    gaugeMin: 0,
    gaugeMax: 130,
    thresholds: [
      { operator: 'greater_than', value: 100, statusVariant: 'danger' },
      { operator: 'greater_than', value: 90, statusVariant: 'warning' },
      // Exactly 90 is fine too.
      { operator: 'less_than', value: 90.0001, statusVariant: 'success' },
    ],
  },
};

const categories: WidgetSpec = {
  id: 'fin-categories',
  type: 'pie_donut',
  title: 'Where the money goes',
  subtitle: 'Expenses by category',
  w: 4,
  h: 5,
  source: sql(`
    SELECT category, sum(amount_sar) AS amount
    FROM ${TRANSACTIONS} AND type = 'Expense' GROUP BY category ORDER BY amount DESC`),
  query: { metricFields: [m('amount', 'sum', 'Spend')], dimensionFields: [d('category')] },
  display: { chartInnerRadius: 55, valueFormatting: SAR },
};

/**
 * Hands over single expenses and lets the query sum them by month and cost center. A click sets
 * the `cost_center` filter that CHOSEN reads, which narrows the budget widgets as well.
 */
const costCenters: WidgetSpec = {
  id: 'fin-centers',
  type: 'bar_chart',
  title: 'Spend by cost center',
  subtitle: 'Monthly · click a cost center to filter',
  w: 8,
  h: 5,
  source: sql(`
    SELECT substr(txn_date, 1, 7) AS month, cost_center, amount_sar
    FROM ${TRANSACTIONS} AND type = 'Expense' ORDER BY month`),
  query: { metricFields: [m('amount_sar')], dimensionFields: [d('month'), d('cost_center')] },
  display: {
    chartStacked: true,
    valueFormatting: SAR,
    actions: [crossFilter('fin-cc-filter', 'cost_center', 'cost_center')],
  },
};

/**
 * Starts from the budgets, so a cost center with spending but no budget is left out, and filtering
 * `planned` is enough to filter the result. One with a budget but no spending stays, with NULL for
 * actual, remaining and used; SQLite sorts NULL last in descending order.
 */
const budgets: WidgetSpec = {
  id: 'fin-budget-table',
  type: 'table',
  title: 'Budget vs actual',
  subtitle: 'Year to date by cost center',
  w: 6,
  h: 5,
  source: sql(`
    WITH today AS (SELECT strftime('%Y', 'now', 'localtime') AS year),
      spent AS (
        SELECT cost_center, sum(amount_sar) AS actual FROM finance_transactions, today
        WHERE type = 'Expense' AND substr(txn_date, 1, 4) = year GROUP BY cost_center
      ),
      planned AS (
        SELECT cost_center, sum(budget_sar) AS budget FROM finance_budget, today
        WHERE substr(month, 1, 4) = year AND ${CHOSEN} GROUP BY cost_center
      )
    SELECT cost_center, budget, actual, budget - actual AS variance,
      round(100.0 * actual / nullif(budget, 0), 1) AS used
    FROM planned LEFT JOIN spent USING (cost_center) ORDER BY used DESC`),
  display: {
    tableColumns: [
      col('cost_center', 'Cost center'),
      amount('budget', 'Budget'),
      amount('actual', 'Actual'),
      amount('variance', 'Remaining'),
      col('used', 'Used', 'progress_bar', { width: 140 }),
    ],
  },
};

/**
 * Several transactions can share a date, so the id settles their order. The statement itself has
 * no limit; the query's 200 is what bounds the table.
 */
const ledger: WidgetSpec = {
  id: 'fin-ledger',
  type: 'table',
  title: 'Latest transactions',
  subtitle: 'Most recent first',
  w: 6,
  h: 5,
  source: sql(`
    SELECT txn_date, type, category, counterparty, cost_center, amount_sar, vat_sar, status,
      payment_method
    FROM ${TRANSACTIONS} ORDER BY txn_date DESC, id DESC`),
  query: { limit: 200 },
  display: {
    tableColumns: [
      col('txn_date', 'Date', 'date_time', { formatting: { type: 'short_date' } }),
      col('type', 'Type', 'status_badge', { badgeMap: TXN_TYPE }),
      col('category', 'Category'),
      col('counterparty', 'Counterparty'),
      amount('amount_sar', 'Amount'),
      col('status', 'Status', 'status_badge', { badgeMap: TXN_STATUS }),
    ],
  },
};

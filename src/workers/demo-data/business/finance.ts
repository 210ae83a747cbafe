/*
 * Writes 26 months of bookings, from the oldest month to the current one, and a budget for each
 * cost centre and month. Each month passes through the same four steps: fixed expenses, other
 * expenses, subscriptions and other income. They share a Month, whose growth raises most amounts
 * and whose today keeps bookings out of the future. The fixed expenses also yield the budgets,
 * which are stored once the month's bookings are made.
 */
import type { DatabaseSync, SQLInputValue } from 'node:sqlite';

import { calendarDay, calendarMonth } from '#shared/dashboards/date-value';

import { insertInto } from '../insert-into';
import { addDays, earlier, startOfDay } from '../local-time';
import { type Rng, round2 } from '../random';
import { COMPANIES } from './names';

/**
 * Counts the current month too, so 25 lie before it.
 */
const MONTHS = 26;
const PAYDAY = 25;

/** What is paid every month, with its amount in the first one. */
const FIXED_EXPENSES = [
  ['Salaries', 'Engineering', 410_000, 'Payroll (WPS)'],
  ['Salaries', 'Sales', 165_000, 'Payroll (WPS)'],
  ['Salaries', 'Operations', 98_000, 'Payroll (WPS)'],
  ['Salaries', 'G&A', 120_000, 'Payroll (WPS)'],
  ['GOSI contributions', 'G&A', 71_000, 'GOSI'],
  ['Office rent', 'G&A', 58_000, 'KAFD Offices'],
  ['Cloud hosting', 'Engineering', 64_000, 'STC Cloud'],
  ['Software licences', 'Engineering', 23_000, 'SaaS vendors'],
  ['Marketing', 'Sales', 85_000, 'Digital agencies'],
  ['Government fees', 'G&A', 12_500, 'Qiwa / Muqeem'],
  ['Utilities', 'G&A', 9800, 'SEC & NWC'],
] as const;

/**
 * Matches the beginning of a category; these are booked with a VAT of 0.
 */
const WITHOUT_VAT = /^(Salaries|GOSI|Government)/;

interface Month {
  readonly first: Date;
  readonly today: Date;
  /** Counted from the oldest. */
  readonly index: number;
  /**
   * Grows evenly and does not compound: 1 in the oldest month, 1.55 at index 25.
   */
  readonly growth: number;
}

type Insert = (row: Record<string, SQLInputValue>) => void;

/** Two years of income and expenses, and the budgets of the cost centres. */
export function seedFinance(db: DatabaseSync, rng: Rng, now: Date): void {
  const insert = insertInto(db, 'finance_transactions');
  const insertBudget = insertInto(db, 'finance_budget');
  for (let index = 0; index < MONTHS; index++) {
    // Date accepts months below zero. In September 2026 the first index gives month -17, which is
    // August 2024.
    const first = new Date(now.getFullYear(), now.getMonth() - (MONTHS - 1) + index, 1);
    // Today is taken at midnight because the booking days are at midnight too, which makes the
    // comparisons go by whole days.
    const month = { first, today: startOfDay(now), index, growth: 1 + 0.022 * index };
    const budgets = seedFixedExpenses(insert, rng, month);
    seedOtherExpenses(insert, rng, month);
    seedSubscriptions(insert, rng, month);
    seedOtherIncome(insert, rng, month);
    for (const [costCenter, budget] of budgets) {
      // Rounded to thousands with 20,000 on top. Operations has 98,000 in the first month, times
      // 1.03 is 100,940, so its budget is 121,000.
      insertBudget({
        month: calendarMonth(first),
        cost_center: costCenter,
        budget_sar: Math.round(budget / 1000) * 1000 + 20_000,
      });
    }
  }
}

/** Answers what each cost centre may spend. */
function seedFixedExpenses(insert: Insert, rng: Rng, month: Month): Map<string, number> {
  const budgets = new Map<string, number>();
  // Months count from zero: these are September and November.
  const isCampaign = [8, 10].includes(month.first.getMonth());
  for (const [category, costCenter, base, counterparty] of FIXED_EXPENSES) {
    const factor = category === 'Marketing' && isCampaign ? 1.6 : 1;
    const amount = round2(base * month.growth * rng.float(0.93, 1.08) * factor);
    // Several expenses add to one cost centre. The budget leaves out the random factor and the
    // campaign, so marketing in a campaign month goes well beyond its share.
    budgets.set(costCenter, (budgets.get(costCenter) ?? 0) + base * month.growth * 1.03);
    // Before the 25th, this month's salaries are dated today. With today on the 25th, fixed
    // expenses from the 21st on are Pending.
    const day = dayOf(month, category === 'Salaries' ? PAYDAY : rng.int(1, 20));
    insert({
      txn_date: calendarDay(day),
      type: 'Expense',
      category,
      cost_center: costCenter,
      counterparty,
      amount_sar: amount,
      vat_sar: WITHOUT_VAT.test(category) ? 0 : vatOf(amount),
      status: day > addDays(month.today, -5) ? 'Pending' : drawBooked(rng, 0.85),
      payment_method:
        category === 'Salaries'
          ? 'Bank transfer'
          : rng.pick(['Bank transfer', 'Corporate card', 'SADAD']),
    });
  }
  return budgets;
}

function seedOtherExpenses(insert: Insert, rng: Rng, month: Month): void {
  for (let count = 7; count > 0; count--) {
    const day = dayOf(month, rng.int(1, 28));
    const category = rng.pick(['Travel', 'Training', 'Equipment', 'Events', 'Consulting']);
    const amount = round2(rng.float(2000, 38_000));
    insert({
      txn_date: calendarDay(day),
      type: 'Expense',
      category,
      cost_center: rng.pick(['Engineering', 'Sales', 'Operations', 'G&A']),
      counterparty: rng.pick(['Saudia', 'flynas', 'Jarir Business', 'LEAP', 'Big4 advisory']),
      amount_sar: amount,
      vat_sar: vatOf(amount),
      status: drawBooked(rng, 0.8),
      payment_method: 'Corporate card',
    });
  }
}

function seedSubscriptions(insert: Insert, rng: Rng, month: Month): void {
  // The number is drawn once, when the loop starts. It gains one every second month: 26 to 32 in
  // the oldest, 38 to 44 in the current one.
  for (let count = 26 + rng.int(0, 6) + Math.floor(month.index / 2); count > 0; count--) {
    const day = dayOf(month, rng.int(1, 28));
    const amount = round2(rng.float(9000, 62_000) * month.growth);
    insert({
      txn_date: calendarDay(day),
      type: 'Income',
      category: 'Subscriptions',
      cost_center: 'Sales',
      counterparty: rng.pick(COMPANIES),
      amount_sar: amount,
      vat_sar: vatOf(amount),
      status: day > addDays(month.today, -10) ? 'Pending' : 'Reconciled',
      payment_method: rng.pick(['SADAD', 'Bank transfer', 'mada']),
    });
  }
}

function seedOtherIncome(insert: Insert, rng: Rng, month: Month): void {
  for (let count = 5 + rng.int(0, 3); count > 0; count--) {
    const day = dayOf(month, rng.int(1, 28));
    const category = rng.weighted([
      ['Professional services', 3],
      ['Enterprise licences', 1.5],
      ['Training', 1],
    ]);
    // Only the upper limit differs; both ranges start at 35,000 before growth.
    const most = category === 'Enterprise licences' ? 420_000 : 160_000;
    const amount = round2(rng.float(35_000, most) * month.growth);
    insert({
      txn_date: calendarDay(day),
      type: 'Income',
      category,
      cost_center: category === 'Professional services' ? 'Operations' : 'Sales',
      counterparty: rng.pick(COMPANIES),
      amount_sar: amount,
      vat_sar: vatOf(amount),
      status: drawBooked(rng, 0.8),
      payment_method: 'Bank transfer',
    });
  }
}

/**
 * VAT is 15 percent on top of the amount: 1000 gives 150.
 */
const vatOf = (amount: number): number => round2(amount * 0.15);

/**
 * What is not reconciled is Posted; Pending is decided by the callers from the day.
 */
const drawBooked = (rng: Rng, reconciled: number): string =>
  rng.chance(reconciled) ? 'Reconciled' : 'Posted';

/** A day of the month. What would come later than today is from today. Every month has 28 days. */
const dayOf = ({ first, today }: Month, day: number): Date =>
  earlier(today, addDays(first, day - 1));

/*
 * Draws a fixed number of sales deals and inserts them one by one. The age of a deal decides which
 * stages are likely, and the stage then decides its probability, its closing day and its furthest
 * rank. All draws come from the shared random source, so adding or moving one changes the deals
 * after it and the tables filled later.
 */
import type { DatabaseSync } from 'node:sqlite';

import { calendarDay } from '#shared/dashboards/date-value';

import { insertInto } from '../insert-into';
import { addDays, DAY_MS, isoTime } from '../local-time';
import type { Rng } from '../random';
import { COMPANIES, REPS } from './names';
import { REGIONS } from './regions';

const DEALS = 520;

/** In the order in which a deal goes through them, with its chance to be won in percent. */
const STAGES = {
  Lead: { rank: 1, probability: 10 },
  Qualified: { rank: 2, probability: 25 },
  Proposal: { rank: 3, probability: 50 },
  Negotiation: { rank: 4, probability: 75 },
  'Closed Won': { rank: 5, probability: 100 },
  'Closed Lost': { rank: 6, probability: 0 },
} as const;

const INDUSTRIES = [
  'Retail',
  'Healthcare',
  'Food & Beverage',
  'Logistics',
  'Hospitality',
  'Technology',
  'Real Estate',
  'Financial Services',
] as const;

export function seedCrm(db: DatabaseSync, rng: Rng, now: Date): void {
  const insert = insertInto(db, 'crm_deals');
  for (let made = 0; made < DEALS; made++) insert(drawDeal(rng, now));
}

function drawDeal(rng: Rng, now: Date) {
  const created = addDays(now, -rng.int(0, 700));
  const age = daysBetween(created, now);
  const stage = drawStage(rng, age);
  const { rank, probability } = STAGES[stage];
  const product = rng.weighted([
    ['Orvane Cloud', 5],
    ['Orvane Enterprise', 2],
    ['Support Plan', 2],
    ['Training & Enablement', 1],
  ]);
  // Rounds to steps of 500: 41,380 becomes 41,500.
  const amount = Math.round(drawPrice(rng, product) / 500) * 500;
  const isClosed = stage === 'Closed Won' || stage === 'Closed Lost';
  // The age is the upper limit, so no deal closes in the future. One created 50 days ago that
  // draws 80 closes after 50, which is today.
  const closed = isClosed ? addDays(created, Math.min(age, rng.int(20, 110))) : undefined;
  const company = rng.pick(COMPANIES);
  return {
    deal_name: `${company} — ${product}`,
    company,
    industry: rng.pick(INDUSTRIES),
    region: rng.weighted(REGIONS).name,
    owner: rng.pick(REPS),
    stage,
    stage_rank: rank,
    furthest_stage_rank: stage === 'Closed Lost' ? drawFurthestRank(rng) : rank,
    amount_sar: amount,
    probability,
    weighted_sar: Math.round((amount * probability) / 100),
    source: rng.weighted([
      ['Website', 4],
      ['Referral', 3],
      ['LinkedIn', 2.5],
      ['LEAP conference', 1.5],
      ['Partner', 2],
      ['Outbound', 2],
    ]),
    product,
    created_at: isoTime(created),
    expected_close: calendarDay(closed ?? addDays(now, rng.int(5, 120))),
    closed_at: closed ? calendarDay(closed) : null,
    days_open: Math.round(closed ? daysBetween(created, closed) : age),
  };
}

/** After three months most deals are decided. */
function drawStage(rng: Rng, age: number): keyof typeof STAGES {
  // The weights add up to 10, so 40 percent are won, 50 percent lost and 10 percent still open.
  if (age > 90) {
    return rng.weighted([
      ['Closed Won', 4],
      ['Closed Lost', 5],
      ['Negotiation', 0.6],
      ['Proposal', 0.4],
    ]);
  }
  return rng.weighted([
    ['Lead', 6],
    ['Qualified', 4.5],
    ['Proposal', 3],
    ['Negotiation', 2],
    ['Closed Won', 1.6],
    ['Closed Lost', 1.8],
  ]);
}

function drawPrice(rng: Rng, product: string): number {
  if (product === 'Orvane Enterprise') return rng.float(250_000, 1_400_000);
  if (product === 'Orvane Cloud') return rng.float(40_000, 320_000);
  // Support plans and training share this range.
  return rng.float(15_000, 90_000);
}

/**
 * Says how far a lost deal came. Its own rank of 6 would count it as having passed even Closed
 * Won.
 */
const drawFurthestRank = (rng: Rng): number =>
  rng.weighted([
    [1, 3],
    [2, 3],
    [3, 2.5],
    [4, 1.5],
  ]);

/**
 * The result may be a fraction, so days_open is rounded.
 */
const daysBetween = (from: Date, to: Date): number => (to.getTime() - from.getTime()) / DAY_MS;

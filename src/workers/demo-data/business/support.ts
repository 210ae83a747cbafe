/*
 * Fills the ticket table with 620 tickets created over the last 120 days. Each ticket first gets a
 * creation time, and its age then limits which statuses it can have. The status in turn decides
 * whether the ticket has a solution time and may have a rating, and whether the promised hours are
 * held against the time to the solution or against the age so far.
 */
import type { DatabaseSync } from 'node:sqlite';

import { insertInto } from '../insert-into';
import { addMinutes, HOUR_MS, isoTime, MINUTES_A_DAY } from '../local-time';
import { type Rng, round2 } from '../random';
import { COMPANIES, SUPPORT_AGENTS } from './names';

const TICKETS = 620;
const FIRST_TICKET_NUMBER = 9000;
const DAYS = 120;

/**
 * The keys have to match the categories that drawTicket draws, because the category picks the
 * list. A subject thus always suits its category.
 */
const SUBJECTS = {
  Technical: [
    'Dashboard does not load on Safari',
    'API answers with error 502',
    'Sync with the warehouse is late',
    'Cannot connect to the database',
  ],
  Billing: [
    'Invoice shows wrong VAT amount',
    'Charged twice for one month',
    'Need the invoice in Arabic',
    'Refund has not arrived',
  ],
  Account: [
    'Cannot sign in with Nafath',
    'Add a colleague to our account',
    'Change the company address',
    'Reset two-factor sign-in',
  ],
  Bug: [
    'Report shows yesterday twice',
    'Arabic text is cut in the PDF',
    'Filter is lost after reloading',
    'Export leaves out the last row',
  ],
  'Feature request': [
    'Hijri dates in reports',
    'Send reports by WhatsApp',
    'Dark mode for the mobile app',
    'Approval before large refunds',
  ],
} as const;

/** By priority: minutes to the first answer, hours to the solution, and the hours that are promised. */
const PACE = {
  Urgent: { response: 12, resolution: 4, limit: 8 },
  High: { response: 35, resolution: 10, limit: 24 },
  Normal: { response: 110, resolution: 30, limit: 72 },
  Low: { response: 110, resolution: 30, limit: 72 },
} as const;

export function seedSupport(db: DatabaseSync, rng: Rng, now: Date): void {
  const insert = insertInto(db, 'support_tickets');
  for (let index = 0; index < TICKETS; index++) {
    insert(drawTicket(rng, now, `SUP-${FIRST_TICKET_NUMBER + index}`));
  }
}

function drawTicket(rng: Rng, now: Date, key: string) {
  // At least five minutes ago, so that even the newest ticket has a positive age and its solution
  // can lie between its creation and now.
  const created = addMinutes(now, -rng.int(5, DAYS * MINUTES_A_DAY));
  const age = (now.getTime() - created.getTime()) / HOUR_MS;
  const category = rng.weighted([
    ['Technical', 5],
    ['Billing', 3],
    ['Account', 2.5],
    ['Bug', 2],
    ['Feature request', 1.2],
  ]);
  const priority = rng.weighted([
    ['Urgent', 0.8],
    ['High', 2.2],
    ['Normal', 5],
    ['Low', 2],
  ]);
  const status = drawStatus(rng, age);
  const pace = PACE[priority];
  // With a spread of 40 around a mean of 12 minutes, many draws for urgent tickets would be
  // negative. The lower bound turns these into one minute.
  const response = round2(Math.max(1, rng.normal(pace.response, 40)));
  const resolution = round2(Math.max(0.3, rng.normal(pace.resolution, 14)));
  // Only finished tickets get a solution time, which is capped at one minute before now. The
  // others are measured by age: an urgent one still open after 9 hours has broken its limit of 8.
  const isDone = status === 'Resolved' || status === 'Closed';
  return {
    ticket_key: key,
    subject: rng.pick(SUBJECTS[category]),
    customer: rng.pick(COMPANIES),
    channel: rng.weighted([
      ['Email', 3],
      ['WhatsApp', 3.5],
      ['Live chat', 2.5],
      ['Phone', 1.5],
      ['Portal', 1],
    ]),
    category,
    priority,
    status,
    agent: rng.pick(SUPPORT_AGENTS),
    language: rng.chance(0.64) ? 'Arabic' : 'English',
    created_at: isoTime(created),
    first_response_min: response,
    resolved_at: isDone
      ? isoTime(addMinutes(created, Math.min(resolution * 60, age * 60 - 1)))
      : null,
    resolution_hours: isDone ? resolution : null,
    csat: isDone && rng.chance(0.7) ? drawRating(rng) : null,
    sla_breached: (isDone ? resolution : age) > pace.limit ? 1 : 0,
  };
}

/**
 * The age in hours narrows the choice, so that old tickets don't stay open. From 24 hours on, five
 * in seven are resolved, and from 96 hours on, every ticket is resolved or closed.
 */
function drawStatus(rng: Rng, age: number) {
  if (age < 24) return rng.pick(['Open', 'In Progress', 'Pending', 'Resolved']);
  if (age < 96) {
    return rng.weighted([
      ['Resolved', 5],
      ['Pending', 1],
      ['In Progress', 1],
    ]);
  }
  return rng.weighted([
    ['Closed', 6],
    ['Resolved', 2],
  ]);
}

/**
 * Leans towards happy customers: the weights add up to 10.9 and give a mean of about 4.26.
 */
const drawRating = (rng: Rng): number =>
  rng.weighted([
    [5, 6],
    [4, 3],
    [3, 1],
    [2, 0.5],
    [1, 0.4],
  ]);

/*
 * Fills the incident table with 46 drawn incidents from the last 90 days and then one fixed
 * outage, whose start the caller supplies. For the drawn ones, severity sets the typical times to
 * acknowledge and resolve, and age decides whether the incident may still be open.
 */
import type { DatabaseSync } from 'node:sqlite';

import { DEMO_TEAM } from '#shared/demo-data/demo-team';

import { insertInto } from '../insert-into';
import { addMinutes, HOUR_MS, isoTime, MINUTES_A_DAY } from '../local-time';
import { type Rng, round2 } from '../random';
import { pickService } from './services';

const DRAWN = 46;
const FIRST_INCIDENT_NUMBER = 2400;
const DAYS = 90;

const TITLES = [
  'Payment gateway timeouts',
  'Orders stuck in processing',
  'Sign-in fails for some users',
  'Search results are out of date',
  'SMS codes arrive late',
  'E-invoices rejected by ZATCA',
  'Database replica lags behind',
  'High error rate after release',
  'Certificate expired on webhook host',
  'Checkout slow in the Western region',
] as const;

const [backend, frontend, fullStack] = DEMO_TEAM;

/** The last one is the outage of yesterday. */
export function seedIncidents(db: DatabaseSync, rng: Rng, now: Date, outageStart: Date): void {
  const insert = insertInto(db, 'incidents');
  for (let index = 0; index < DRAWN; index++) {
    insert(drawIncident(rng, now, `INC-${FIRST_INCIDENT_NUMBER + index}`));
  }
  // Written out by hand so that its story is the same in every run. The minutes 6 and 84 appear
  // both in the timestamps and in the durations, and have to be changed together. Its key follows
  // the drawn ones: INC-2446.
  insert({
    incident_key: `INC-${FIRST_INCIDENT_NUMBER + DRAWN}`,
    title: 'Payment gateway timeouts during peak',
    severity: 'SEV2',
    service: 'payments',
    status: 'Resolved',
    owner: backend.name,
    opened_at: isoTime(outageStart),
    acknowledged_at: isoTime(addMinutes(outageStart, 6)),
    resolved_at: isoTime(addMinutes(outageStart, 84)),
    mtta_min: 6,
    mttr_min: 84,
    root_cause: 'Third-party outage',
    customers_affected: 3870,
  });
}

function drawIncident(rng: Rng, now: Date, key: string) {
  const opened = addMinutes(now, -rng.int(30, DAYS * MINUTES_A_DAY));
  const severity = rng.weighted([
    ['SEV1', 1],
    ['SEV2', 3],
    ['SEV3', 6],
    ['SEV4', 5],
  ]);
  const isWorst = severity === 'SEV1';
  // The spread of 8 around a mean of 4 or 14 minutes can go below zero, so one minute is the
  // least.
  const acknowledgedAfter = round2(Math.max(1, rng.normal(isWorst ? 4 : 14, 8)));
  // Mean minutes to the solution. SEV3 and SEV4 share 320, and no draw ends below 10 minutes.
  const usual = isWorst ? 70 : severity === 'SEV2' ? 150 : 320;
  const resolvedAfter = round2(Math.max(10, rng.normal(usual, 90)));
  // Only incidents from the last 36 hours can be unresolved; all older ones are resolved.
  const isRecent = now.getTime() - opened.getTime() < 36 * HOUR_MS;
  const status = isRecent
    ? rng.pick(['Investigating', 'Mitigated', 'Open', 'Resolved'])
    : 'Resolved';
  // For a recent incident this can lie in the future. The row then leaves the time of resolution
  // empty instead of showing one that is still to come.
  const resolved = addMinutes(opened, resolvedAfter);
  const isResolved = status === 'Resolved';
  return {
    incident_key: key,
    title: rng.pick(TITLES),
    severity,
    service: pickService(rng),
    status,
    owner: rng.pick([backend.name, frontend.name, fullStack.name, 'SRE on-call']),
    opened_at: isoTime(opened),
    acknowledged_at: isoTime(addMinutes(opened, acknowledgedAfter)),
    resolved_at: isResolved && resolved < now ? isoTime(resolved) : null,
    mtta_min: acknowledgedAfter,
    mttr_min: isResolved ? resolvedAfter : null,
    root_cause: rng.pick([
      'Third-party outage',
      'Deployment regression',
      'Capacity',
      'Configuration change',
      'Database',
      'Network',
      'Certificate',
    ]),
    customers_affected: Math.round(rng.float(0, isWorst ? 12_000 : 1500)),
  };
}

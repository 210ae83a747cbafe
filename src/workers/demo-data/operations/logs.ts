/*
 * Writes app_logs hour by hour over the last 14 days, then seeds the incidents with the start of
 * the same outage. The hour sets how many lines there are; for each line a service is drawn, then
 * a level, and the level shapes status code, latency and message. While the outage lasts, payments
 * draw their level from a far worse mix. One random sequence feeds it all, so moving a draw
 * changes the rows after it.
 */
import type { DatabaseSync } from 'node:sqlite';

import { insertInto } from '../insert-into';
import { addDays, HOUR_MS, isoTime } from '../local-time';
import type { Rng } from '../random';
import { seedIncidents } from './incidents';
import { isDuring, type Outage, outageOfYesterday } from './outage';
import { SERVICES } from './services';

const DAYS = 14;
const OUTAGE_MESSAGE = 'Upstream timeout from payment gateway';

const LOG_MESSAGES = {
  INFO: [
    'Request completed',
    'Order created',
    'Session renewed',
    'Invoice cleared by ZATCA',
    'Message handed to the provider',
    'Cache refreshed',
    'Payment captured',
  ],
  DEBUG: [
    'Cache miss, reading from database',
    'Retry scheduled',
    'Feature flags loaded',
    'Query plan reused',
  ],
  WARN: [
    'Slow query over 800ms',
    'Rate limit nearly reached',
    'Certificate expires in 14 days',
    'Queue is longer than usual',
    'Deprecated field in request',
  ],
  ERROR: [
    OUTAGE_MESSAGE,
    'Database connection lost',
    'Could not parse response of provider',
    'Order is locked by another request',
    'Token signature is invalid',
    'Disk quota exceeded',
  ],
  FATAL: ['Out of memory, process restarts', 'Configuration is missing, service stops'],
} as const;

/** Two weeks of log lines, and the incidents of three months. */
export function seedLogs(db: DatabaseSync, rng: Rng, now: Date): void {
  const insert = insertInto(db, 'app_logs');
  // From 14:10 to 15:30, which is also when the hot window of the API hosts ends.
  const outage = outageOfYesterday(now, 14, 10, 80);
  const first = addDays(now, -DAYS).getTime();
  for (let time = first; time < now.getTime(); time += HOUR_MS) {
    // An evening hour gets 84 to 119 lines: 58 * 1.45 to 82 * 1.45, rounded.
    const lines = Math.round(rng.normal(70, 12) * trafficAt(new Date(time)));
    for (let made = 0; made < lines; made++) {
      const at = new Date(time + rng.int(0, 3599) * 1000);
      // Seconds are drawn at random, so the rows of an hour are not inserted in order of time. If
      // the span is no whole number of hours, the last hour reaches past now and its later lines
      // are dropped.
      if (at <= now) insert(drawLine(rng, at, outage));
    }
  }
  seedIncidents(db, rng, now, outage.start);
}

function trafficAt(time: Date): number {
  const hour = time.getHours();
  if (hour >= 1 && hour <= 6) return 0.35;
  return hour >= 19 ? 1.45 : 1;
}

function drawLine(rng: Rng, at: Date, outage: Outage) {
  const service = rng.weighted(SERVICES);
  const isOut = service.name === 'payments' && isDuring(outage, at);
  const level = drawLevel(rng, isOut);
  const endpoint = rng.pick(service.endpoints);
  const status = drawStatusCode(rng, level);
  const latency = Math.max(4, Math.round(drawLatency(rng, level)));
  // The outage message takes no draw, the others take one.
  const message = isOut && level === 'ERROR' ? OUTAGE_MESSAGE : rng.pick(LOG_MESSAGES[level]);
  return {
    ts: isoTime(at),
    level,
    service: service.name,
    environment: rng.chance(0.88) ? 'production' : 'staging',
    host: `${service.name}-${rng.int(1, 3)}`,
    endpoint,
    method: /send|token|payments/.test(endpoint) ? 'POST' : 'GET',
    status_code: status,
    latency_ms: latency,
    message,
    trace_id: Math.floor(rng.float(0, 0xffffffff)).toString(16).padStart(8, '0'),
    region: rng.chance(0.7) ? 'riyadh-1' : 'jeddah-1',
  };
}

/**
 * Weights are shares of their sum: ERROR has 6 of 11.3, about 53 percent, during the outage and
 * 1.1 of 97.14, about 1 percent, otherwise.
 */
function drawLevel(rng: Rng, isOut: boolean): keyof typeof LOG_MESSAGES {
  if (isOut) {
    return rng.weighted([
      ['ERROR', 6],
      ['WARN', 3],
      ['INFO', 2],
      ['FATAL', 0.3],
    ]);
  }
  return rng.weighted([
    ['INFO', 72],
    ['DEBUG', 16],
    ['WARN', 8],
    ['ERROR', 1.1],
    ['FATAL', 0.04],
  ]);
}

function drawStatusCode(rng: Rng, level: string): number {
  if (level === 'ERROR' || level === 'FATAL') return rng.pick([500, 502, 503, 504]);
  // A code listed twice is twice as likely: 200 comes with half of the warnings.
  if (level === 'WARN') return rng.pick([200, 429, 409, 200]);
  return rng.pick([200, 200, 201, 204, 304]);
}

function drawLatency(rng: Rng, level: string): number {
  if (level === 'ERROR') return rng.float(900, 30_000);
  if (level === 'WARN') return rng.float(250, 950);
  return Math.abs(rng.normal(120, 90));
}

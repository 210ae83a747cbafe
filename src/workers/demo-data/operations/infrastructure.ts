/*
 * Fills infra_metrics with one row per host and hour, from midnight 13 days ago up to now, then
 * hands over to seedDeployments. The local hour sets a load, drawSample turns it and a host's
 * usual values into a row, and a window of yesterday afternoon makes the API hosts hot. Both steps
 * draw from the same random sequence, so the order of hosts and of draws decides what later rows
 * hold.
 */
import type { DatabaseSync } from 'node:sqlite';

import { insertInto } from '../insert-into';
import { addDays, DAY_MS, HOUR_MS, isoTime, startOfDay } from '../local-time';
import { type Rng, round2 } from '../random';
import { seedDeployments } from './deployments';
import { isDuring, outageOfYesterday } from './outage';

const DAYS_BACK = 13;

/** With the usual load of processor and memory in percent. */
const HOSTS = [
  { host: 'web-01', role: 'Web', datacenter: 'riyadh-1', cpu: 38, memory: 52 },
  { host: 'web-02', role: 'Web', datacenter: 'jeddah-1', cpu: 34, memory: 49 },
  { host: 'api-01', role: 'API', datacenter: 'riyadh-1', cpu: 55, memory: 61 },
  { host: 'api-02', role: 'API', datacenter: 'jeddah-1', cpu: 49, memory: 58 },
  { host: 'db-primary', role: 'Database', datacenter: 'riyadh-1', cpu: 46, memory: 78 },
  { host: 'db-replica', role: 'Database', datacenter: 'jeddah-1', cpu: 29, memory: 71 },
  { host: 'cache-01', role: 'Cache', datacenter: 'riyadh-1', cpu: 22, memory: 83 },
  { host: 'worker-01', role: 'Worker', datacenter: 'riyadh-1', cpu: 61, memory: 57 },
] as const;

type Host = (typeof HOSTS)[number];

/** What the hosts did in each hour of two weeks, and two months of deployments. */
export function seedInfrastructure(db: DatabaseSync, rng: Rng, now: Date): void {
  const insert = insertInto(db, 'infra_metrics');
  // Runs from 14:00 to 15:30 with both ends included, so the hourly samples of 14:00 and 15:00
  // fall into it.
  const outage = outageOfYesterday(now, 14, 0, 90);
  const first = addDays(startOfDay(now), -DAYS_BACK).getTime();
  for (let time = first; time <= now.getTime(); time += HOUR_MS) {
    const at = new Date(time);
    const days = (time - first) / DAY_MS;
    for (const host of HOSTS) {
      const isHot = host.role === 'API' && isDuring(outage, at);
      insert({ ts: isoTime(at), ...drawSample(rng, host, loadAt(at), days, isHot) });
    }
  }
  seedDeployments(db, rng, now);
}

/**
 * Hour 0 counts as a normal hour: the night lasts from 1:00 to 6:59 and the evening from 19:00 to
 * 23:59.
 */
function loadAt(time: Date): number {
  const hour = time.getHours();
  if (hour >= 1 && hour <= 6) return 0.55;
  return hour >= 19 ? 1.3 : 1;
}

/** Disks fill up over the days, and so does the memory of the workers. */
function drawSample(rng: Rng, host: Host, load: number, days: number, isHot: boolean) {
  const { role } = host;
  const isDatabase = role === 'Database';
  const cpu = clamp(rng.normal(host.cpu * load, 8) + (isHot ? 30 : 0), 3, 99);
  // After 13 days this adds 11.7, which takes worker-01 from 57 to about 69 percent.
  const leak = role === 'Worker' ? 0.9 * days : 0;
  const memory = clamp(rng.normal(host.memory + leak, 3), 10, 97);
  const used = isDatabase ? 71 + days * 0.6 : 41 + days * 0.2;
  const disk = Math.min(96, used + rng.float(0, 1));
  const requests = Math.round(drawRequests(rng, role, load));
  // A hot sample adds at least 3 to at least 0.15, so it passes the limit of 3 and becomes
  // Degraded. Without heat the highest processor load is 61 * 1.3 + 8 = 87.3, below the limit of
  // 90.
  const errorRate = round2(Math.max(0, rng.normal(0.35, 0.2) + (isHot ? rng.float(3, 8) : 0)));
  // With a mean of 3 or 18, a spread of 25 can fall below zero, hence the floor of 8 in the
  // returned row.
  const usualLatency = isDatabase ? 18 : role === 'Cache' ? 3 : 180 * load;
  const latency = rng.normal(usualLatency, 25) + (isHot ? rng.float(900, 2400) : 0);
  return {
    host: host.host,
    role,
    datacenter: host.datacenter,
    cpu_pct: round2(cpu),
    mem_pct: round2(memory),
    disk_pct: round2(disk),
    net_in_mbps: round2(rng.normal(120 * load, 30)),
    net_out_mbps: round2(rng.normal(260 * load, 60)),
    requests,
    error_rate: errorRate,
    p95_latency_ms: round2(Math.max(8, latency)),
    status: errorRate > 3 || cpu > 90 ? 'Degraded' : 'Healthy',
  };
}

function drawRequests(rng: Rng, role: Host['role'], load: number): number {
  if (role === 'Web' || role === 'API') return rng.normal(52_000 * load, 6000);
  if (role === 'Database') return rng.normal(180_000 * load, 20_000);
  return rng.normal(9000, 1500);
}

const clamp = (value: number, least: number, most: number): number =>
  Math.min(most, Math.max(least, value));

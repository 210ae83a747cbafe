/*
 * Fills the deployment table with 120 rollouts from the last 60 days, each with a service, an
 * environment and an outcome drawn by weight. The version counter of each service is kept in
 * memory for the length of the run.
 */
import type { DatabaseSync } from 'node:sqlite';

import { DEMO_TEAM } from '#shared/demo-data/demo-team';

import { insertInto } from '../insert-into';
import { addMinutes, isoTime, MINUTES_A_DAY } from '../local-time';
import type { Rng } from '../random';
import { pickService } from './services';

const DEPLOYMENTS = 120;
const DAYS = 60;

const CHANGE_SUMMARIES = [
  'ZATCA schema update',
  'Faster order search',
  'Security updates of dependencies',
  'New refund flow',
  'Fewer database queries per request',
  'Arabic texts for notifications',
  'Longer timeouts for payment providers',
] as const;

const [backend, frontend, fullStack] = DEMO_TEAM;

export function seedDeployments(db: DatabaseSync, rng: Rng, now: Date): void {
  const insert = insertInto(db, 'deployments');
  const minors = new Map<string, number>();
  for (let made = 0; made < DEPLOYMENTS; made++) {
    const at = addMinutes(now, -rng.int(20, DAYS * MINUTES_A_DAY));
    const service = pickService(rng);
    // The starting number is drawn only when a service first appears, and later deployments add
    // one. A start of 17 gives v2.18, then v2.19.
    const minor = (minors.get(service) ?? rng.int(10, 40)) + 1;
    minors.set(service, minor);
    const environment = rng.weighted([
      ['production', 5],
      ['staging', 4],
      ['development', 2],
    ]);
    // The commit is a random number of up to seven hex digits, padded with zeros so that its
    // length is constant: 255 becomes 00000ff.
    insert({
      service,
      version: `v2.${minor}.${rng.int(0, 9)}`,
      environment,
      deployed_at: isoTime(at),
      deployed_by: rng.pick([backend.name, frontend.name, fullStack.name, 'CI pipeline']),
      status: rng.weighted([
        ['Succeeded', 17],
        ['Failed', 1.2],
        ['Rolled back', 0.8],
      ]),
      duration_sec: rng.int(95, 820),
      commit_sha: Math.floor(rng.float(0, 0xfffffff)).toString(16).padStart(7, '0'),
      change_summary: rng.pick(CHANGE_SUMMARIES),
    });
  }
}

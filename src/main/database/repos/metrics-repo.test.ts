/*
 * Checks the sample store against a real temporary database, with the clock set by hand so that
 * each timestamp is known beforehand. The first test records samples under three names and reads
 * them back through the counts, sums, time ranges and prefix queries. The second covers pruning,
 * and runs the audit log beside the metrics because both must draw the line at the same instant.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';

import { useTemporaryDatabase } from '../database.fixture';
import { auditRepo } from './audit-repo';
import { metricsRepo } from './metrics-repo';

useTemporaryDatabase();

const DAY_MS = 86_400_000;
const start = new Date('2025-03-01T10:00:00.000Z').getTime();

// Date alone is faked, so real timers still run while the recorded times stand still until a test
// moves them.
beforeEach(() => void vi.useFakeTimers({ now: start, toFake: ['Date'] }));
afterEach(() => void vi.useRealTimers());

test('samples are counted and summed by name, by task and by the beginning of the name', () => {
  metricsRepo.record('ai.tokens.total', 40, 'TK1');
  vi.setSystemTime(start + 1000);
  metricsRepo.record('ai.tokens.total', 2.5, 'TK1');
  metricsRepo.record('ai.tokens.total', 100, 'TK2');
  metricsRepo.record('provider.usage.PV1', 1);
  metricsRepo.record('provider.usage.PV1', 1);
  metricsRepo.record('provider.usage.PV2', 1);

  expect(metricsRepo.count('ai.tokens.total')).toBe(3);
  expect(metricsRepo.sum('ai.tokens.total')).toBe(142.5);
  expect(metricsRepo.sum('unknown')).toBe(0);
  expect(metricsRepo.queryForTask('ai.tokens.total', 'TK1')).toEqual([40, 2.5]);
  expect(metricsRepo.sumForTask('ai.tokens.total', 'TK1')).toBe(42.5);

  const [first, second] = [start, start + 1000].map((time) => new Date(time).toISOString());
  // Without a comparator toSorted compares as text, so 100 comes before 2.5.
  expect(metricsRepo.query('ai.tokens.total', second).toSorted()).toEqual([100, 2.5]);
  expect(metricsRepo.query('ai.tokens.total', undefined, first)).toEqual([40]);
  expect(metricsRepo.query('ai.tokens.total', first, second)).toHaveLength(3);

  // Every usage sample has the value 1, so the counts and the sums are equal and one object serves
  // both checks.
  const usage = { 'provider.usage.PV1': 2, 'provider.usage.PV2': 1 };
  expect(metricsRepo.countLike('provider.usage.')).toEqual(usage);
  expect(metricsRepo.sumLike('provider.usage.')).toEqual(usage);
  expect(metricsRepo.removeLike('provider.error.')).toBe(0);
  expect(metricsRepo.removeLike('provider.usage.')).toBe(3);
});

test('samples and audit events go after their time, to the millisecond', () => {
  for (const time of [start, start + 1]) {
    vi.setSystemTime(time);
    metricsRepo.record('tasks.executed', time - start);
    auditRepo.record({ actor: 'system', action: `Event ${time - start}` });
  }
  vi.setSystemTime(start + 90 * DAY_MS);
  // The limit falls exactly on start: the sample aged 90 days goes, the one a millisecond younger
  // stays.
  expect([metricsRepo.pruneOlderThan(90), auditRepo.pruneOlderThan(90)]).toEqual([1, 1]);
  expect(metricsRepo.query('tasks.executed')).toEqual([1]);
  expect(auditRepo.list().map(({ action }) => action)).toEqual(['Event 1']);
});

/*
 * Tests the figures and the health states against a real temporary database. Samples and records
 * are written through the repositories, then read back through metricsService, so the metric names
 * and the SQL are tested along with the arithmetic. Only the worker states and the damage flag of
 * the database are mocked.
 */
import { expect, test, vi } from 'vitest';

import { useTemporaryDatabase } from '../database/database.fixture';
import { closeDatabase, getRawDb } from '../database/client';
import { apiIntegrationRepo } from '../database/repos/api-integration-repo';
import { metricsRepo } from '../database/repos/metrics-repo';
import { providerRepo } from '../database/repos/provider-repo';
import {
  getRecentProviderErrors,
  recordProviderError,
} from '../providers/gateway/provider-error-log';
import { workerPool } from '../workers/worker-pool';
import { metricsService } from './metrics-service';

useTemporaryDatabase();

const sample = (metric: string, ...values: readonly number[]) => {
  for (const value of values) metricsRepo.record(metric, value);
};

test('a fresh workspace has no figures, and no faults', () => {
  expect(Object.values(metricsService.dashboard()).every((count) => count === 0)).toBe(true);
  expect(metricsService.system()).toMatchObject({ buildSuccessRate: 0, averageExecutionTimeMs: 0 });
  // All parts share one state, so the set collapses to a single entry. No agent and no worker is
  // needed for `up`.
  expect(new Set(Object.values(metricsService.health()))).toEqual(new Set(['up']));
  expect(metricsService.clearAgentErrors()).toEqual({ cleared: 0 });
});

test('averages are taken over all samples', () => {
  // Two successes out of three give 0.667 after rounding to three places. The durations average
  // 150.5, which rounds up to 151.
  sample('build.result', 1, 1, 0);
  sample('task.duration.ms', 100, 201);
  sample('provider.tokens.total.P1', 7, 8);
  expect(metricsService.system()).toMatchObject({
    buildSuccessRate: 0.667,
    averageExecutionTimeMs: 151,
    tokenUsage: { byProvider: { 'provider.tokens.total.P1': 15 } },
  });
});

test('a built-in connector counts once it can be used', () => {
  const connector = { name: 'API', baseUrl: 'https://api.test' };
  // Built in, wants a key and has none: the one connector of these three that does not count.
  apiIntegrationRepo.upsert({ ...connector, id: 'builtin-locked', authType: 'api-key' });
  apiIntegrationRepo.upsert({ ...connector, id: 'builtin-open', authType: 'none' });
  apiIntegrationRepo.upsert({ ...connector, id: 'own', authType: 'api-key' });
  expect(metricsService.dashboard().connectorCount).toBe(2);
  const key = { authType: 'api-key', authValue: 'key' } as const;
  // The same id is written again, now with a credential. The count rises because the connector
  // became usable, not because a row was added.
  apiIntegrationRepo.upsert({ ...connector, id: 'builtin-locked', ...key });
  expect(metricsService.dashboard().connectorCount).toBe(3);
});

test('a name that two agents share stands for neither of them', () => {
  const agent = { providerName: 'OPENAI', baseUrl: 'https://ai.test' } as const;
  providerRepo.upsert({ ...agent, id: 'P1' });
  // While P1 is the only agent of this name, the sample under the name and the one under the id
  // both count for it.
  sample('provider.usage.OPENAI', 1);
  sample('provider.usage.P1', 1);
  expect(metricsService.agentStats().totals.runs).toBe(2);

  // From here on the name is ambiguous, so P1 drops from 2 runs to 1, and P2 does not get the
  // other one either.
  providerRepo.upsert({ ...agent, id: 'P2' });
  sample('provider.tokens.input.P2', 1.4);
  sample('provider.tokens.output.P2', 1.4);
  // Must stay out of the figures of P2: with it the output would be 2.8 and show as 3. The total
  // of 3 comes from 1.4 + 1.4 alone.
  sample('provider.tokens.output.P2.chat', 1.4);
  const [first, second] = metricsService.agentStats().providers;
  expect([first?.runs, second?.runs]).toEqual([1, 0]);
  expect(second).toMatchObject({ tokensInput: 1, tokensOutput: 1, tokensTotal: 3 });
});

test('the latest errors of an agent show, and are forgotten with their number', () => {
  const agent = { id: 'P1', providerName: 'OPENAI' } as const;
  providerRepo.upsert({ ...agent, baseUrl: 'https://ai.test' });
  for (let call = 1; call <= 25; call++) recordProviderError(agent, 'ai:chat', `Failure ${call}`);
  const [stats] = metricsService.agentStats().providers;
  // The number comes from the stored samples and is not cut, while the list of descriptions ends
  // at 20, newest first.
  expect(stats?.errors).toBe(25);
  expect(stats?.recentErrors).toHaveLength(20);
  expect(stats?.recentErrors[0]?.message).toBe('Failure 25');
  expect(metricsService.clearAgentErrors()).toEqual({ cleared: 25 });
  expect(getRecentProviderErrors()).toEqual([]);
});

test('health tells failed workers, and a damaged or closed database', () => {
  const worker = (healthy: boolean) => ({ healthy, running: healthy });
  const health = vi.spyOn(workerPool, 'health');
  health.mockReturnValue({ ai: worker(true), git: worker(false) });
  expect(metricsService.health().workers).toBe('degraded');
  // With git as the only worker, all known workers have failed, which makes the state `down`
  // instead of `degraded`.
  health.mockReturnValue({ git: worker(false) });
  expect(metricsService.health().workers).toBe('down');
  // Without this the failed git worker would still be reported in the last check, which expects
  // the workers to be up.
  health.mockRestore();

  // The flag reads as damaged just once. The query before it still succeeds, so the flag alone
  // brings the state down.
  vi.spyOn(getRawDb(), 'isDamaged', 'get').mockReturnValueOnce(true);
  expect(metricsService.health().database).toBe('down');
  // With a closed database the health check must still answer instead of throwing, and the workers
  // are judged independently of it.
  closeDatabase();
  expect(metricsService.health()).toMatchObject({ database: 'down', workers: 'up' });
});

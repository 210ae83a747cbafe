/*
 * Exercises the service against a local model server and a temporary database, with only the
 * classification queue replaced. One agent is stored with the address and header of that server,
 * so the tests can follow a pull, a catalogue read and a deletion through to the agent's model
 * list.
 */
import { afterEach, beforeEach, expect, it, onTestFinished, vi } from 'vitest';

import { IPC_EVENTS } from '#shared/channels';

import { startModelServer, type ModelServer } from '../../../tests/peers/model-server/model-server';
import { eventBus } from '../core/event-bus';
import { useTemporaryDatabase } from '../database/database.fixture';
import { providerRepo } from '../database/repos/provider-repo';
import {
  queueAutoClassification,
  type queueClassificationForUnmeasured,
} from '../providers/classification/classification-queue';
import { localModelService, type Runtime } from './local-model-service';
import { getTargetBaseUrl, getTargetHeaders } from '../providers/runtime/runtime-target';

// The rest of the module stays real, since the catalogue also uses it; the two spies keep any
// measurement from starting.
vi.mock(import('../providers/classification/classification-queue'), async (original) => ({
  ...(await original()),
  queueAutoClassification: vi.fn<typeof queueAutoClassification>(),
  queueClassificationForUnmeasured: vi.fn<typeof queueClassificationForUnmeasured>(),
}));

useTemporaryDatabase();

let server: ModelServer;
let runtime: Runtime;
beforeEach(async () => {
  server = await startModelServer({ models: ['qwen3:8b'] });
  runtime = { baseUrl: server.baseUrls.OLLAMA_NATIVE, headers: { 'x-key': 'secret' } };
  const extraHeaders = [{ key: 'x-key', value: 'secret' }];
  // The agent must have the same base URL as the runtime, as the model lists are matched by that
  // address.
  const agent = { providerName: 'OLLAMA', baseUrl: runtime.baseUrl, extraHeaders } as const;
  providerRepo.upsert({ ...agent, id: 'a', active: true, models: ['qwen3:8b'] });
});
afterEach(() => server.stop());

const agentModels = () => providerRepo.list().map(({ models }) => models);

it('keeps the agents of a runtime in step with its models', async () => {
  const told: unknown[] = [];
  onTestFinished(
    eventBus.on(IPC_EVENTS.ollamaPullProgress, ({ payload }) => told.push(payload.tag)),
  );
  await localModelService.pull('phi4', runtime);
  // Progress carries the tag as it was asked for, while the agent's list and the queue get the
  // canonical phi4:latest.
  expect(new Set(told)).toEqual(new Set(['phi4']));
  expect(agentModels()).toEqual([['qwen3:8b', 'phi4:latest']]);
  expect(vi.mocked(queueAutoClassification).mock.lastCall?.[0]).toMatchObject({
    model: 'phi4:latest',
    headers: runtime.headers,
    declared: ['general'],
  });

  const { models } = await localModelService.catalog(runtime);
  expect(models.find(({ tag }) => tag === 'phi4')?.isInstalled).toBe(true);
  // Reading the catalogue adopts installed models, and must not add phi4 beside phi4:latest.
  expect(agentModels()).toEqual([['qwen3:8b', 'phi4:latest']]);

  // A deletion that did not succeed leaves the agent's list alone.
  expect(await localModelService.delete('nothing', runtime)).toBe(false);
  expect(agentModels()).toEqual([['qwen3:8b', 'phi4:latest']]);
  expect(await localModelService.delete('phi4', runtime)).toBe(true);
  expect(agentModels()).toEqual([['qwen3:8b']]);
  expect(server.calls.every(({ headers }) => headers['x-key'] === 'secret')).toBe(true);
});

it('sends the headers of an agent to its own server only', () => {
  expect(getTargetBaseUrl()).toBe(runtime.baseUrl);
  // A trailing slash does not make it another server.
  expect(getTargetHeaders(`${runtime.baseUrl}/`)).toEqual(runtime.headers);
  expect(getTargetHeaders('http://localhost:1')).toEqual({});
});

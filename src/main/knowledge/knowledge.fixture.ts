import { afterAll, afterEach, beforeAll, beforeEach } from 'vitest';

import { type ModelServer, startModelServer } from '../../../tests/peers/model-server/model-server';
import { useTemporaryDatabase } from '../database/database.fixture';
import { providerRepo } from '../database/repos/provider-repo';
import { useWorkerPrograms } from '../workers/worker-programs.fixture';
import { vectorIndexService } from './vector-index-service';

export const MODEL = { providerId: 'PV1', model: 'nomic-embed-text:latest' };

/**
 * Gives the tests of a file a database, a search index and an agent with a model that embeds, and
 * the `readers` of files that they need.
 */
export function useKnowledge(readers: Readonly<Record<string, string>> = {}): {
  readonly folder: string;
  server: ModelServer;
} {
  const folder = useTemporaryDatabase();
  useWorkerPrograms(folder, { knowledge: './knowledge/entry.ts', ai: './ai/entry.ts', ...readers });
  const given: { folder: string; server: ModelServer } = Object({ folder });
  beforeAll(async () => {
    given.server = await startModelServer();
  });
  beforeEach(() => saveAgent(given.server.baseUrls.OLLAMA_NATIVE));
  afterEach(() => vectorIndexService.dropAll());
  afterAll(() => {
    vectorIndexService.stop();
    given.server.stop();
  });
  return given;
}

/** The agent of the tests, wherever its server is. */
export function saveAgent(baseUrl: string, models = ['llama3.1:8b', MODEL.model]): void {
  const [model] = models;
  providerRepo.upsert({ id: MODEL.providerId, providerName: 'OLLAMA', baseUrl, model, models });
}

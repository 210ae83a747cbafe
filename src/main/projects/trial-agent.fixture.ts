import { afterAll, beforeAll, beforeEach } from 'vitest';

import { type ModelServer, startModelServer } from '../../../tests/peers/model-server/model-server';
import { answerAsTrialModel } from '../../../tests/peers/model-server/trial-model';
import { useTemporaryDatabase } from '../database/database.fixture';
import { providerRepo } from '../database/repos/provider-repo';
import { useWorkerPrograms } from '../workers/worker-programs.fixture';

/**
 * Gives a test file an agent that plans and builds projects, and a folder for its data. The file has to
 * mock `classification-queue`: measuring models takes answers from others.
 */
export function useTrialAgent(): {
  readonly folder: string;
  /** Has the agent do this next, whatever it is asked. */
  readonly actNext: (action: object) => void;
} {
  const folder = useTemporaryDatabase();
  useWorkerPrograms(folder, { ai: './ai/entry.ts', scan: './scan/entry.ts' });
  let server: ModelServer;
  beforeAll(async () => void (server = await startModelServer({ answer: answerAsTrialModel })));
  afterAll(() => server.stop());
  beforeEach(() => setAgentAddress(server.baseUrls.OPENAI_COMPATIBLE));
  return { folder, actNext: (action) => void server.script.push(JSON.stringify(action)) };
}

export function setAgentAddress(baseUrl: string): void {
  providerRepo.upsert({
    id: 'PV1',
    providerName: 'OPENAI',
    apiProtocol: 'OPENAI_COMPATIBLE',
    baseUrl,
    model: 'llama3.1:8b',
    models: ['llama3.1:8b'],
  });
}

/*
 * Runs `draftSkill` against a local model server that replays scripted answers, so that the
 * gateway and the parsing of the answer are exercised without a real model. The provider is stored
 * in a temporary database, where the draft finds it without being given an id.
 */
import { afterAll, beforeAll, expect, test, vi } from 'vitest';

import { type ModelServer, startModelServer } from '../../../tests/peers/model-server/model-server';
import { useTemporaryDatabase } from '../database/database.fixture';
import { providerRepo } from '../database/repos/provider-repo';
import { useWorkerPrograms } from '../workers/worker-programs.fixture';
import { draftSkill } from './draft-skill';

// Measuring models in the background would take answers from the script.
vi.mock('../providers/classification/classification-queue');

useWorkerPrograms(useTemporaryDatabase(), { ai: './ai/entry.ts' });

let server: ModelServer;
beforeAll(async () => void (server = await startModelServer()));
afterAll(() => server.stop());

test('a model writes a skill, which is refused when half of it is missing', async () => {
  const model = 'llama3.1:8b';
  providerRepo.upsert({
    id: 'PV1',
    providerName: 'OPENAI',
    apiProtocol: 'OPENAI_COMPATIBLE',
    baseUrl: server.baseUrls.OPENAI_COMPATIBLE,
    model,
    models: [model],
  });
  const draft = { name: 'API Error Handling', description: 'Tells errors', instructions: 'Do.' };
  // One answer for each call, in this order. The second has instructions of one space, which are
  // empty once trimmed.
  server.script.push(JSON.stringify(draft), JSON.stringify({ ...draft, instructions: ' ' }));
  // The name is turned into an identifier, and stands alike in the result and in the front matter.
  expect(await draftSkill({ prompt: 'Errors' })).toEqual({
    name: 'api-error-handling',
    description: 'Tells errors',
    content: '---\nname: api-error-handling\ndescription: "Tells errors"\n---\n\nDo.\n',
  });
  // Takes the second answer, so it must come after the call above.
  await expect(draftSkill({ prompt: 'Errors' })).rejects.toThrow('incomplete skill');
});

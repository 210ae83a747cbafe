/*
 * Checks which embedding models are offered, which selections are accepted and how texts are sent
 * in batches. Agents are stored through the provider repository, and the fixture supplies a local
 * model and a server whose calls can be counted.
 */
import { expect, test } from 'vitest';

import { providerRepo } from '../database/repos/provider-repo';
import {
  getEmbeddings,
  listInstalledEmbeddingModels,
  validateEmbeddingSelection,
} from './embedding-provider';
import { MODEL, useKnowledge } from './knowledge.fixture';

const given = useKnowledge();

test('offers the models of every agent that can embed, those of the default one first', () => {
  const agent = { baseUrl: 'http://127.0.0.1:9/v1', apiProtocol: 'OPENAI_COMPATIBLE' } as const;
  providerRepo.upsert({
    ...agent,
    id: 'b',
    providerName: 'OPENAI',
    models: ['gpt-1', 'e5', 'gpt-1'],
  });
  // The protocol stands after the spread, so it replaces the one shared with the other agent.
  providerRepo.upsert({
    ...agent,
    id: 'c',
    providerName: 'ANTHROPIC',
    apiProtocol: 'ANTHROPIC',
    models: ['embed-1'],
  });
  providerRepo.setActive('b');
  const offered = () =>
    listInstalledEmbeddingModels().map(({ providerLabel, label }) => `${label} ${providerLabel}`);
  // The name given twice is offered once, and the agent with the Anthropic protocol adds nothing,
  // even though its model is called "embed-1".
  expect(offered()).toEqual([
    'gpt-1 OPENAI · Remote',
    'e5 OPENAI · Remote',
    'llama3.1:8b Local Ollama',
    'nomic-embed-text:latest Local Ollama',
  ]);
  providerRepo.setModelClassifications('b', { 'gpt-1': ['general'] });
  // Classifying "gpt-1" as general takes it off the list. "llama3.1:8b" goes too, although only
  // the models of agent "b" were classified.
  expect(offered()).toEqual(['e5 OPENAI · Remote', 'nomic-embed-text:latest Local Ollama']);

  // A name without its tag is accepted, and the answer is the selection as the fixture spells it.
  expect(validateEmbeddingSelection({ ...MODEL, model: 'nomic-embed-text' })).toEqual(MODEL);
  // One is no longer offered, and the other has a tag that the offered "e5" lacks.
  for (const model of ['gpt-1', 'e5:latest']) {
    expect(() => validateEmbeddingSelection({ providerId: 'b', model })).toThrow(
      'That embedding model is no longer available',
    );
  }
});

test('embeds in calls of 32 texts, and tells after each', async () => {
  const done: number[] = [];
  // Counted as a difference, so calls made earlier don't matter.
  const before = given.server.calls.length;
  const texts = Array.from({ length: 33 }, (_, at) => `text ${at}`);
  const vectors = await getEmbeddings(texts, MODEL, { onBatch: (count) => void done.push(count) });
  // The callback gets the running total, 32 and then 33, not the size of each batch.
  expect([vectors.length, done]).toEqual([33, [32, 33]]);
  expect(await getEmbeddings([], MODEL)).toEqual([]);
  // Two calls for 33 texts, 32 and 1; the empty list causes none.
  expect(given.server.calls.length - before).toBe(2);
  await expect(getEmbeddings(['a'], { ...MODEL, model: 'gone' })).rejects.toThrow(
    'Ollama embedding model "gone" is not installed on this Agent.',
  );
});

/*
 * Calls the operations by their names against a scripted model server, and checks both what the
 * model was asked and what the caller gets back. A test first queues a reply, then runs the
 * operation, and then reads the last request that the server recorded. The server, its script and
 * its list of calls are shared, so a reply left unused would be there for a later test.
 */
import { afterAll, expect, it } from 'vitest';

import { readChunkProgress, readUsageProgress } from '#shared/ai/chat';

import { startModelServer } from '../../../tests/peers/model-server/model-server';
import { providerAt } from '../../../tests/peers/model-server/provider';
import { aiOperations } from './operations';

const server = await startModelServer();
afterAll(server.stop);

const provider = providerAt(server, 'OLLAMA_NATIVE');
const { signal } = new AbortController();
/**
 * For tests that do not look at progress. Its signal is not aborted by any of them.
 */
const quiet = { signal, progress: () => {} };
const usage = { input: 10, output: 2 };
/**
 * The same counts as `usage`, under the names that operations return; the script of the server
 * takes the shorter names.
 */
const __usage = { inputTokens: 10, outputTokens: 2 };
const context = '# Repository\nproject';

/** Answers the next call with the text, and tells what the model was asked. */
function answer(text: string): () => string | undefined {
  // Has to run before the operation, while the returned function is called after it, because it
  // reads whichever call is the last at that moment.
  server.script.push({ text, usage });
  return () => server.calls.at(-1)?.chat?.messages.at(-1)?.text;
}

it('returns texts with the tokens that they took', async () => {
  const asked = answer('Clear.');
  const call = { provider, prompt: 'Add a page', context };
  expect(await aiOperations['ai:analyzePrompt'](call, quiet)).toEqual({
    analysis: 'Clear.',
    __usage,
  });
  // The whole text is written out, so a change to the wording or order in the prompt fails here
  // and has to be made in both places.
  expect(asked()).toBe(
    `${context}\n\n# User Requirement\nAdd a page\n\n# Instruction\nAnalyse the requirement: clarify intent, list assumptions, constraints and acceptance criteria. Respond in concise markdown.`,
  );
  expect(server.calls.at(-1)?.chat?.messages[0]?.text).toMatch(/^You are Orvane, /);
});

it('reads lists of tasks, and takes anything else for none', async () => {
  // The list is found although prose and a code fence surround it.
  answer('Here:\n```json\n[{"id":"1"}]\n```');
  const call = { provider, context };
  expect(await aiOperations['ai:generateTasks'](call, quiet)).toEqual({
    tasks: [{ id: '1' }],
    __usage,
  });
  // An object that wraps the list is not a list. The result is then empty and no error is thrown,
  // unlike the workflow questions further down.
  answer('{"tasks":[{"id":"1"}]}');
  expect((await aiOperations['ai:generateTasks'](call, quiet)).tasks).toEqual([]);
});

it('returns the fields of a repair, and the real tokens', async () => {
  // The model itself writes a `__usage` field. The measured counts must win over it, or a reply
  // could falsify the tokens.
  const asked = answer('{"summary":"Fixed","edits":[],"__usage":"none"}');
  const call = { provider, context, errors: 'ERESOLVE' };
  expect(await aiOperations['ai:fixDependencyConflict'](call, quiet)).toEqual({
    summary: 'Fixed',
    edits: [],
    __usage,
  });
  // The call passes no manifest, so the fallback sentence stands between the fences.
  expect(asked()).toContain('```\nNot found — analyse the error output directly.\n```');
});

it('writes the details that are known into the request for a workflow', async () => {
  const withDetails = answer('{"steps":[]}');
  const call = { provider, prompt: 'Report sales', details: '- channel: #sales' };
  expect(await aiOperations['ai:generateWorkflow'](call, quiet)).toEqual({
    workflow: { steps: [] },
    __usage,
  });
  // The `$` pins the request to the very end of the prompt, right after the details.
  expect(withDetails()).toMatch(/- channel: #sales\n\n# User request\nReport sales$/);
  expect(server.calls.at(-1)?.body).toMatchObject({ format: { required: ['steps'] } });

  const without = answer('{"steps":[]}');
  await aiOperations['ai:generateWorkflow']({ provider, prompt: 'Report sales' }, quiet);
  expect(without()).not.toContain('Known details');
});

it('fails when an answer that must hold JSON holds none', async () => {
  answer('I have no questions.');
  const asking = aiOperations['ai:clarifyWorkflow']({ provider, prompt: 'x' }, quiet);
  await expect(asking).rejects.toThrow('AI response did not contain valid JSON.');
});

it('tells of each piece of a chat', async () => {
  server.script.push({ text: ['Hello', ' there'] });
  const told: unknown[] = [];
  // A message is tried as a chunk first and as usage if that gives null, so `told` keeps both
  // kinds in the order they came.
  const progress = (message: string) =>
    void told.push(readChunkProgress(message) ?? readUsageProgress(message));
  const messages = [{ role: 'user', content: 'Hi' }] as const;
  const { text } = await aiOperations['ai:chat']({ provider, messages }, { signal, progress });
  expect(text).toBe('Hello there');
  // `chars` is a running total: 5 for "Hello", then 5 + 6 = 11. The empty chunk at the end repeats
  // 11, and the usage follows it.
  expect(told).toEqual([
    { kind: 'ai:chunk', chars: 5, chunk: 'Hello' },
    { kind: 'ai:chunk', chars: 11, chunk: ' there' },
    { kind: 'ai:chunk', chars: 11, chunk: '' },
    { inputTokens: expect.any(Number), outputTokens: expect.any(Number) },
  ]);
  expect(readChunkProgress('Loading')).toBeNull();
});

it.each(['OLLAMA_NATIVE', 'OPENAI_COMPATIBLE'] as const)('embeds texts: %s', async (protocol) => {
  const call = { provider: providerAt(server, protocol), model: 'nomic-embed-text' };
  const input = ['red apples', 'green apples', 'cars'];
  const { embeddings, __usage: used } = await aiOperations['ai:embed']({ ...call, input }, quiet);
  // The dot product of two vectors: the two texts about apples must score higher than apples
  // against cars.
  const likeness = (one: number, other: number) =>
    embeddings[one]!.reduce((sum, value, index) => sum + value * embeddings[other]![index]!, 0);
  expect(embeddings).toHaveLength(3);
  expect(likeness(0, 1)).toBeGreaterThan(likeness(0, 2));
  expect(used).toEqual({ inputTokens: 7, outputTokens: null });
});

it('says when a protocol cannot embed', async () => {
  const call = { provider: providerAt(server, 'GEMINI'), model: 'm', input: ['a'] };
  await expect(aiOperations['ai:embed'](call, quiet)).rejects.toThrow(
    'GEMINI uses a protocol that Orvane cannot embed through.',
  );
});

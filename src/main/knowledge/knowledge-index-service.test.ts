/*
 * Drives index builds through the knowledge services and checks what they leave in the repository,
 * the index and the answers when something happens midway: an edit, a removal, another choice of
 * model, a model that hangs or a damaged index. Progress events and servers that never reply put
 * the interruption at a known moment of a build. Builds that no test awaits are polled for with
 * `vi.waitFor`. Saving the agent with another address is how a test takes the model away and
 * brings it back.
 */
import { once } from 'node:events';
import { mkdirSync, rmSync, writeFileSync } from 'node:fs';
import { createServer } from 'node:http';
import { join } from 'node:path';

import { expect, onTestFinished, test, vi } from 'vitest';

import { IPC_EVENTS } from '#shared/channels';

import { eventBus } from '../core/event-bus';
import { getAppPaths } from '../core/paths';
import { knowledgeRepo } from '../database/repos/knowledge-repo';
import { providerRepo } from '../database/repos/provider-repo';
import { updateSettings } from '../settings/settings';
import { userSafeFailure } from './index-failure';
import { knowledgeIndexService } from './knowledge-index-service';
import { knowledgeService } from './knowledge-service';
import { MODEL, saveAgent, useKnowledge } from './knowledge.fixture';
import { vectorIndexService } from './vector-index-service';

const given = useKnowledge();

const add = async (title: string, content: string) =>
  (await knowledgeService.add({ title, content })).id;

const statusOf = (id: string) => knowledgeRepo.getDocument(id)?.index.status;

/**
 * Gives one title for each hit, so comparing with a whole list also shows that no other document
 * was found.
 */
const titles = async (question: string) =>
  (await knowledgeService.retrieve(question)).map(({ title }) => title);

/** Calls back when the document is first told to be in the state. */
function when(id: string, status: string, run: () => void): void {
  const stop = eventBus.on(IPC_EVENTS.knowledgeIndexProgress, ({ payload }) => {
    if (payload.documentId !== id || payload.status !== status) return;
    // The listener goes before `run` is called, because `run` may lead to another build of the
    // same document, whose event would otherwise set it off again.
    stop();
    run();
  });
}

test('a text that changes during its build is indexed as it is at the end', async () => {
  const id = await add('Colours', 'The door is green.');
  // The edit is started from inside the progress event and not awaited, so it lands while the
  // build below is still under way. Adding made version 1 and this makes version 2, and the one
  // awaited outcome must already cover version 2.
  when(id, 'indexing', () => void knowledgeService.update(id, { content: 'The door is violet.' }));
  expect(await knowledgeIndexService.indexDocument(id)).toMatchObject({
    activated: true,
    state: { status: 'indexed', contentVersion: 2, indexedContentVersion: 2 },
  });
  // A single hit shows that the passage with the green door did not stay beside the new one.
  const hits = await knowledgeService.retrieve('door');
  expect(hits.map(({ content }) => content)).toEqual(['The door is violet.']);
});

test('a text that changes while its build tidies up gets another build', async () => {
  const id = await add('Colours', 'The door is green.');
  await knowledgeIndexService.indexDocument(id);
  const change = (colour: string) =>
    knowledgeService.update(id, { content: `The door is ${colour}.` });
  // One call of `drop` is replaced by an edit, which puts the change at the very moment of tidying
  // up. Later calls reach the real method again.
  vi.spyOn(vectorIndexService, 'drop').mockImplementationOnce(async () => {
    await change('violet');
  });
  // The text is version 1 when added, 2 with red and 3 with violet. No build is asked for here, so
  // the edits themselves must lead to the one that ends at version 3.
  await change('red');
  await vi.waitFor(() =>
    expect(knowledgeRepo.getDocument(id)?.index).toMatchObject({
      status: 'indexed',
      indexedContentVersion: 3,
    }),
  );
});

test('a model that is chosen during a build is the one that is used', async () => {
  const other = { ...MODEL, model: 'bge-m3' };
  saveAgent(given.server.baseUrls.OLLAMA_NATIVE, [MODEL.model, other.model]);
  const id = await add('Colours', 'The door is green.');
  // This asks for the same document with another model while the first request is running. The
  // first caller's outcome must then name the later choice.
  when(id, 'indexing', () => void knowledgeIndexService.indexDocument(id, other));
  expect(await knowledgeIndexService.indexDocument(id)).toMatchObject({
    activated: true,
    state: { indexEmbeddingModel: 'bge-m3' },
  });
  // The vectors were made by bge-m3, so a different model in the settings leaves the document
  // asking for a new build.
  updateSettings({ embeddingModel: MODEL.model });
  expect(statusOf(id)).toBe('reindex_required');
});

test('a document that is removed during its build leaves nothing behind', async () => {
  const id = await add('Colours', 'The door is green.');
  when(id, 'indexing', () => void knowledgeService.remove(id));
  const gone = 'This knowledge item no longer exists.';
  // The build that was running and one asked for afterwards must both fail with the same sentence.
  await expect(knowledgeIndexService.indexDocument(id)).rejects.toThrow(gone);
  await expect(knowledgeIndexService.indexDocument(id)).rejects.toThrow(gone);
  // The index is told to keep a build of this document and gives the id back as one that it lacks,
  // so the interrupted build wrote nothing that stayed.
  expect(await vectorIndexService.keepOnly([{ documentId: id, indexVersion: 1 }])).toEqual([id]);
});

test('nobody waits for a model that hangs over a document that is gone or changed', async () => {
  // The handler never replies, so a request to this server stays open until one side ends it. Port
  // 0 lets the system pick a free port.
  const silent = createServer(() => {}).listen(0, '127.0.0.1');
  onTestFinished(() => {
    // Closing a server waits for its open requests, and these never finish by themselves, so their
    // connections are cut first.
    silent.closeAllConnections();
    silent.close();
  });
  await once(silent, 'listening');
  const begin = async (title: string) => {
    saveAgent(`http://127.0.0.1:${Object(silent.address()).port}`);
    // The wait for the request is set up before the document is added, as an event that fires
    // earlier would be missed.
    const called = once(silent, 'request');
    const id = await add(title, 'The door is green.');
    await called;
    // The model has been called by now, so this build hangs on the silent server while later ones
    // reach a model that answers.
    saveAgent(given.server.baseUrls.OLLAMA_NATIVE);
    return id;
  };
  const changed = await begin('Changed');
  await knowledgeService.update(changed, { content: 'The door is violet.' });
  // By default `vi.waitFor` gives up after one second, so the hanging call has to be dropped
  // because of the edit, not by some long time limit.
  await vi.waitFor(() => expect(statusOf(changed)).toBe('indexed'));
  const gone = await begin('Gone');
  // This document is added while the build of "Gone" still hangs, and it must get its turn once
  // that one is removed.
  const waiting = await add('Waiting', 'The roof is red.');
  await knowledgeService.remove(gone);
  await vi.waitFor(() => expect(statusOf(waiting)).toBe('indexed'));
});

test('a new text is found by its words before its model answers, behind others that hang', async () => {
  const silent = createServer(() => {}).listen(0, '127.0.0.1');
  onTestFinished(() => {
    silent.closeAllConnections();
    silent.close();
  });
  await once(silent, 'listening');
  saveAgent(`http://127.0.0.1:${Object(silent.address()).port}`);
  const ids = [await add('Door', 'It is green.'), await add('Roof', 'It is red.')];
  const found = () => knowledgeIndexService.allRetrievableScopes().map((scope) => scope.documentId);
  // The two may become searchable in either order, so both lists are sorted before they are
  // compared.
  await vi.waitFor(() => expect(found().toSorted()).toEqual(ids.toSorted()));
  expect(await titles('red')).toEqual(['Roof']);
  // An edited text must be found by its new words, too, although the model has still not answered.
  await knowledgeService.update(ids[1]!, { content: 'It is violet.' });
  await vi.waitFor(async () => expect(await titles('violet')).toEqual(['Roof']));
  // The address is set back before the documents are removed, so that no further call goes to the
  // server that never replies.
  saveAgent(given.server.baseUrls.OLLAMA_NATIVE);
  for (const id of ids) await knowledgeService.remove(id);
});

test('words answer while the model does not, and vectors follow when it does', async () => {
  const id = await add('Colours', 'The door is green.');
  await knowledgeIndexService.indexDocument(id);
  // Nothing is expected to listen on this port, so a call fails instead of hanging as it does with
  // a silent server.
  saveAgent('http://127.0.0.1:9');
  // The question says "doors" and the text "door", so the ranking by words has to see past the
  // plural.
  expect(await knowledgeService.retrieveGrounded('doors')).toMatchObject({
    mode: 'lexical',
    hits: [{ title: 'Colours' }],
  });
  const added = await add('Roofs', 'The roof is red.');
  // A build without vectors still counts as activated. The null model marks it as one that has
  // only words, and the error field holds a note instead of a failure.
  expect(await knowledgeIndexService.indexDocument(added)).toMatchObject({
    activated: true,
    state: { indexEmbeddingModel: null, indexError: expect.stringMatching(/^Found by its words/) },
  });
  // The model is still out of reach here, so this attempt must leave the build by words in place
  // and searchable.
  await knowledgeIndexService.addMissingVectors();
  expect(await titles('roof')).toEqual(['Roofs']);
  saveAgent(given.server.baseUrls.OLLAMA_NATIVE);
  await knowledgeIndexService.addMissingVectors();
  expect(knowledgeRepo.getDocument(added)?.index).toMatchObject({
    status: 'indexed',
    indexEmbeddingModel: MODEL.model,
    indexError: null,
  });
});

test('a build that fails says what to do, and its document why it cannot be searched', async () => {
  const id = await add('Colours', 'The door is green.');
  await knowledgeIndexService.indexDocument(id);
  vi.spyOn(vectorIndexService, 'writeBuild').mockRejectedValueOnce(new Error('SQLITE_FULL'));
  const outcome = await knowledgeIndexService.indexDocument(id);
  // The message "SQLITE_FULL" fits no row of known failures, so the user gets the general sentence
  // and not the raw code.
  expect(outcome.error).toMatch(/^Indexing failed\. Retry/);
  expect(outcome).toMatchObject({ activated: false, state: { status: 'failed' } });
  // The earlier build had succeeded, yet the failed one decides the state. An id without a
  // document gets a reason of its own.
  expect(knowledgeService.resolveRetrievable([id, 'KD0']).unavailable).toEqual([
    { id, reason: '“Colours” is not indexed (failed).' },
    { id: 'KD0', reason: 'This knowledge item no longer exists.' },
  ]);
});

test('without a model that embeds, documents are found by their words', async () => {
  // Without this provider no embedding model is on offer, so the builds have to do with words
  // alone.
  providerRepo.remove(MODEL.providerId);
  const ids = await Promise.all([add('Door', 'It is green.'), add('Roof', 'It is red.')]);
  expect(await knowledgeIndexService.indexPending()).toEqual({ indexed: 2, failed: 0, skipped: 0 });
  expect(await titles('a green one')).toEqual(['Door']);
  // Both texts contain "it" and "is", yet nothing counts as matched. As the documents were named
  // by id, they are still returned, with score 0 and the mode 'padded'.
  expect(await knowledgeService.retrieveGrounded('is it?', 5, ids)).toMatchObject({
    mode: 'padded',
    matched: 0,
    hits: [{ title: 'Door', score: 0 }, { title: 'Roof' }],
  });
});

test('words are found in languages that write without spaces', async () => {
  providerRepo.remove(MODEL.providerId);
  await add('Chinese', '我们的公司使用机器学习来分析数据。');
  await add('Japanese', '東京の天気は晴れです。');
  await add('Thai', 'ประเทศไทยสวยงาม');
  await knowledgeIndexService.indexPending();
  // Each text is one run without spaces, so splitting at blanks would give no common word. This
  // question shares only 机器学习 and single characters such as 是 with the Chinese text.
  expect(await titles('什么是机器学习？')).toEqual(['Chinese']);
  expect(await titles('天気はどう？')).toEqual(['Japanese']);
  expect(await titles('สวยงาม')).toEqual(['Thai']);
});

test('a start takes up what was waiting, and asks for what the index lacks', async () => {
  const [lost, waiting, cut] = await Promise.all(['a', 'b', 'c'].map((name) => add(name, name)));
  await knowledgeIndexService.indexPending();
  // The three documents now stand for three ways to be interrupted: one is recorded as indexed but
  // gone from the index, one is still queued, and one was begun and never finished.
  await vectorIndexService.drop(lost!);
  knowledgeRepo.markQueued(waiting!);
  knowledgeRepo.beginIndexing(cut!);

  expect(knowledgeIndexService.recover()).toBe(1);
  await vi.waitFor(() => expect(statusOf(waiting!)).toBe('indexed'));
  // Only the queued document is built without being asked for. The lost one waits for a new build,
  // and the one cut short is shown as failed.
  expect([lost, cut].map((id) => statusOf(id!))).toEqual(['reindex_required', 'failed']);
});

test('the stored texts answer when the index is lost, and a damaged one is replaced', async () => {
  const id = await add('Colours', 'The door is green.');
  await knowledgeIndexService.indexDocument(id);
  await vectorIndexService.dropAll();
  expect(await titles('green')).toEqual(['Colours']);

  const folder = join(getAppPaths().vectorIndex, 'knowledge_chunks_v3');
  // Writing a file where a folder exists would throw, so the index has to be off the disk before
  // the next line puts a plain file in its place.
  await vectorIndexService.dropAll();
  writeFileSync(folder, 'no folder');
  expect(await knowledgeService.vectorAvailability()).toMatchObject({
    available: false,
    reason: expect.stringMatching(/^The vector index could not be opened \(.+\)\. Full-text/),
  });
  expect(await titles('green')).toEqual(['Colours']);

  rmSync(folder);
  mkdirSync(folder);
  // This makes 11,000 bytes that do not start with a SQLite header, so the database cannot be
  // read. The next build must replace it and still succeed.
  writeFileSync(join(folder, 'index.db'), 'no database'.repeat(1000));
  expect(await knowledgeIndexService.indexDocument(id)).toMatchObject({ activated: true });
});

// The order of the rows in the table of sentences matters here. The Ollama timeout also fits the
// general Ollama row and the one for networks, but the more specific row comes first. The message
// about the selected Agent was already written for the user and comes back unchanged.
test.each([
  ['X uses a protocol that Orvane cannot embed through.', /does not expose a supported/],
  ['Embedding request failed for OLLAMA: timed out', /took too long to load/],
  ['Embedding request failed for OPENAI: error 401', /rejected authentication/],
  ['Embedding request failed for OPENAI: fetch failed', /could not reach/],
  ['OPENAI returned 1 embedding vectors for 2 inputs.', /could not index this document/],
  [
    'The selected embedding Agent is no longer available. Choose another model and retry.',
    /^The sel/,
  ],
  ['SQLITE_FULL', /^Indexing failed\. Retry/],
])('%s is told in words that help', (message, sentence) => {
  expect(userSafeFailure(new Error(message))).toMatch(sentence);
});

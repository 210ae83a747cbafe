/*
 * Checks the life of a knowledge document: stored with passages, claimed for a build, served by
 * that build, and out of date once its content changes. Most tests go through the repo's own
 * calls, with raw SQL only for rows that those calls would not leave behind. The clock stands
 * still at 0 unless a test moves it, so rows written meanwhile have equal times and their order
 * falls to the row id.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';

import { getRawDb } from '../client';
import { useTemporaryDatabase } from '../database.fixture';
import { knowledgeRepo, type NewKnowledgeDocument } from './knowledge-repo';

useTemporaryDatabase();

// Only Date is faked, so real timers keep running.
beforeEach(() => void vi.useFakeTimers({ toFake: ['Date'], now: 0 }));
afterEach(() => void vi.useRealTimers());

const create = (id: string, more: Partial<NewKnowledgeDocument> = {}) =>
  knowledgeRepo.createDocument({ id, title: id, source: 'manual', ...more }, [
    { content: 'one', embedding: [1, 0.5] },
    { content: 'two' },
  ]);

/**
 * Read through the repo, which may report another status than the column holds.
 */
const status = (id: string) => knowledgeRepo.getDocument(id)?.index.status;

function build(id: string, embeddingModel: string | null = 'small') {
  // There is a claim only while the document exists and no other build has it, so call this on a
  // document that is not being indexed.
  const claim = knowledgeRepo.beginIndexing(id)!;
  return knowledgeRepo.activateIndex(id, { ...claim, embeddingModel });
}

test('a document is stored with its passages', () => {
  const document = create('a', { tags: ['x'], uri: 'a.md', sourceKey: 'k', enhanceWithAi: false });

  // The passage limit of 3 and content version 1 are not given by the call: they are defaults of
  // the table.
  expect(document).toMatchObject({
    tags: ['x'],
    uri: 'a.md',
    sourceFingerprint: null,
    chunkCount: 2,
    embeddingSelection: null,
    enhanceWithAi: false,
    verbatimPassageLimit: 3,
    index: { status: 'not_indexed', contentVersion: 1, indexVersion: 0, activeIndexVersion: null },
  });
  expect(knowledgeRepo.getBySourceKey('k')).toEqual(document);
  // Neither passage has a gap of its own, so a blank line joins them.
  expect(knowledgeRepo.documentContent('a')).toBe('one\n\ntwo');
  expect(knowledgeRepo.chunksForDocument('a')).toEqual([
    {
      id: 'KC:a:0',
      documentId: 'a',
      title: 'a',
      source: 'manual',
      ordinal: 0,
      content: 'one',
      embedding: [1, 0.5],
    },
    expect.objectContaining({ id: 'KC:a:1', ordinal: 1, embedding: null }),
  ]);

  // A source key belongs to one document. The failed insert must leave neither a document nor
  // passages behind.
  expect(() => create('b', { sourceKey: 'k' })).toThrow();
  expect(knowledgeRepo.count()).toBe(1);
  expect(knowledgeRepo.allChunks()).toHaveLength(2);
  knowledgeRepo.removeDocument('a');
  expect(knowledgeRepo.allChunks()).toEqual([]);
});

test('only a build of the current content answers questions', () => {
  create('a');
  const claim = knowledgeRepo.beginIndexing('a')!;
  expect(claim).toEqual({ indexVersion: 1, contentVersion: 1 });
  expect(knowledgeRepo.beginIndexing('a')).toBeNull();
  // Queueing must not take the document from the build at work, or a second build could claim it.
  knowledgeRepo.markQueued('a');
  expect(status('a')).toBe('indexing');

  const changed = knowledgeRepo.updateDocument('a', { title: 'A', tags: [] }, [{ content: 'new' }]);
  expect(changed).toMatchObject({ title: 'A', chunkCount: 1, index: { contentVersion: 2 } });
  // The claim was made for content 1, but the update raised it to 2, so no row matches and the
  // build is refused.
  expect(knowledgeRepo.activateIndex('a', claim)).toBe(false);
  expect(status('a')).toBe('reindex_required');

  expect(build('a')).toBe(true);
  expect(knowledgeRepo.listRetrievable()).toHaveLength(1);
  // Title, tags and limit leave the content version alone, so the active build goes on serving.
  knowledgeRepo.updateDocumentMeta('a', { title: 'B', tags: ['t'], verbatimPassageLimit: 0 });
  expect(knowledgeRepo.listRetrievable()).toMatchObject([{ title: 'B', verbatimPassageLimit: 0 }]);

  knowledgeRepo.beginIndexing('a');
  knowledgeRepo.failIndexing('a', 'No model');
  // The failed attempt used up number 3, while build 2 stays recorded as active. Even so, the
  // document is no longer retrievable.
  expect(knowledgeRepo.getDocument('a')?.index).toMatchObject({
    status: 'failed',
    indexError: 'No model',
    indexVersion: 3,
    activeIndexVersion: 2,
  });
  expect(knowledgeRepo.listRetrievable()).toEqual([]);
});

test.each([
  ["index_status = 'other'", 'not_indexed'],
  ['content_version = 9', 'reindex_required'],
  ['active_index_version = NULL', 'reindex_required'],
  ["tags = '{'", 'indexed'],
])('a stored document with %s reads as %s', (change, expected) => {
  create('a');
  build('a');
  // Each change hits a finished build of content 1. With content version 9, for example, the
  // column still says 'indexed', but the versions differ. Broken tags do not affect the status.
  getRawDb().exec(`UPDATE knowledge_documents SET ${change}`);
  expect(status('a')).toBe(expected);
});

test('new builds are asked for where none is waiting or at work', () => {
  for (const id of ['new', 'queued', 'indexing', 'indexed']) create(id);
  knowledgeRepo.markQueued('queued');
  knowledgeRepo.beginIndexing('indexing');
  build('indexed');

  expect(knowledgeRepo.markReindexRequired([])).toBe(0);
  // Counts 'new' and 'indexed'. The other two already have a build waiting or at work.
  expect(knowledgeRepo.markReindexRequired(['new', 'queued', 'indexing', 'indexed'])).toBe(2);
  expect(status('queued')).toBe('queued');
  expect(knowledgeRepo.releaseInterruptedIndexing('Closed')).toBe(1);
  expect(status('indexing')).toBe('failed');
});

test('documents are found by their model, and the latest of a source wins', () => {
  create('a', { uri: 'x' });
  create('b', { uri: 'x' });
  create('c');
  build('a', 'small');
  build('b', null);
  const others = (model: string | null) =>
    knowledgeRepo.documentsWithOtherEmbeddingModel(model).map(({ id }) => id);
  // c has no active build and so appears in neither list, not even as one without a model.
  expect([others(null), others('small')]).toEqual([['a'], ['b']]);

  // Without this second, a and b would have equal times, and b would win by its higher row id.
  // Choosing a model renews the time of a.
  vi.advanceTimersByTime(1000);
  const selection = { providerId: 'PV1', model: 'large' };
  expect(knowledgeRepo.setEmbeddingSelection('a', selection)?.embeddingSelection).toEqual(
    selection,
  );
  expect(knowledgeRepo.getByUriAndSource('x', 'manual')?.id).toBe('a');
  expect(knowledgeRepo.setEmbeddingSelection('a')?.embeddingSelection).toBeNull();
  expect(knowledgeRepo.updateDocument('none', { title: '', tags: [] }, [])).toBeNull();
});

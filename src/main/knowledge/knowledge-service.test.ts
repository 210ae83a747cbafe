/*
 * Drives the knowledge service from storing a text to answering with it, and checks what callers
 * see: hits, contexts, stored text, progress and error messages. Storing or changing a text only
 * starts a build, so tests that search await `indexDocument` first. Tests that only read text or
 * metadata back skip that wait.
 */
import { expect, test } from 'vitest';

import { knowledgeIndexService } from './knowledge-index-service';
import { knowledgeService } from './knowledge-service';
import { useKnowledge } from './knowledge.fixture';

useKnowledge();

/** Stores a document and waits until it answers questions. */
async function add(title: string, content: string, more = {}) {
  const { id } = await knowledgeService.add({ title, content, ...more });
  // Storing has already started a build, and asking again while it is pending returns that same
  // promise. A failed build resolves with an `error` instead of rejecting, so it has to be checked
  // here.
  expect((await knowledgeIndexService.indexDocument(id)).error).toBeUndefined();
  return id;
}

test('a text answers questions until it is changed or removed', async () => {
  const id = await add('Returns', 'Parcels can be sent back within thirty days.');
  await add('Opening hours', 'The shop opens at nine.');
  // Destructuring reads the getter once, so this number stays put while later table writes raise
  // the service's own.
  const { version } = knowledgeService;

  expect(await knowledgeService.retrieveGrounded('When does the shop open?', 1)).toMatchObject({
    hits: [{ title: 'Opening hours', content: 'The shop opens at nine.' }],
    mode: 'semantic',
    matched: 1,
  });
  expect(await knowledgeService.contextFor('parcels', 1)).toBe(
    '### Returns\nParcels can be sent back within thirty days.',
  );

  await knowledgeService.update(id, { title: 'Sending back', content: 'Fifty days for parcels.' });
  expect(knowledgeService.version).toBeGreaterThan(version);
  await knowledgeIndexService.indexDocument(id);
  expect(await knowledgeService.retrieve('parcels', 1)).toMatchObject([
    { title: 'Sending back', content: 'Fifty days for parcels.' },
  ]);
  expect(await knowledgeService.remove(id)).toHaveLength(1);
  // No document is named here, so no fillers are added: the remaining text has to come from the
  // search itself.
  expect(await knowledgeService.retrieve('parcels')).toMatchObject([{ title: 'Opening hours' }]);
});

test('a long table comes back as it was written', async () => {
  const rows = Array.from({ length: 300 }, (_, at) => `| ${at} | row |`).join('\n');
  // The repeated sentence gives 2,100 characters without a single space, so chunking has to cut
  // inside it and still lose or double nothing.
  const content = `Prices\n\n${rows}\n\n${'每一天都很好。'.repeat(300)}\n\nThe end.`;
  const { id } = await knowledgeService.add({ title: 'Prices', content });
  expect(knowledgeService.get(id)?.content).toBe(content);
  await knowledgeService.update(id, { content: `New ${content}` });
  expect(knowledgeService.get(id)?.content).toBe(`New ${content}`);
});

test('a title belongs to one text, whatever its letter case', async () => {
  const told: string[] = [];
  const addTitled = (title: string) =>
    knowledgeService.addWithProgress({ title, content: 'Text', operationId: 'o' }, (progress) =>
      told.push(`${progress.operationId} ${progress.percent} ${progress.message}`),
    );
  const { id } = await addTitled(' Guide ');
  // Compared before the clash below, because a refused import still reports its 35 percent step to
  // the same array.
  expect(told).toEqual([
    'o 35 Validating document content...',
    'o 55 Preparing searchable knowledge chunks...',
    'o 75 Saving 1 searchable chunk...',
    'o 90 Queued for indexing...',
    'o 100 Saved. Indexing for retrieval…',
  ]);
  const clash = 'A knowledge item called “Guide” already exists. Choose a different title.';
  await expect(addTitled('GUIDE')).rejects.toThrow(clash);
  const other = await add('Other', 'Text');
  await expect(knowledgeService.update(other, { title: 'guide' })).rejects.toThrow(clash);
  // A document is left out of its own title check, so changing only the letter case passes.
  // Without new content only the metadata is written, and the content version stays at 1.
  expect(await knowledgeService.update(id, { title: 'GUIDE', tags: [' a ', ''] })).toMatchObject({
    title: 'GUIDE',
    tags: ['a'],
    index: { contentVersion: 1 },
  });
  await expect(knowledgeService.update(id, { content: ' ' })).rejects.toThrow('cannot be empty');
  await expect(add('Long', 'x'.repeat(2_000_001))).rejects.toThrow(
    'This document contains 2,000,001 characters. Knowledge documents support up to 2,000,000 characters per import.',
  );
});

test('a new text and a new way of answering are stored together', async () => {
  const id = await add('Guide', 'Text');
  const mode = { enhanceWithAi: false, verbatimPassageLimit: 0 };
  await knowledgeService.update(id, { content: 'New text', ...mode });
  expect(knowledgeService.get(id)).toMatchObject({ content: 'New text', ...mode });
  // The limit is passed on as undefined here, which must leave the stored 0 alone.
  knowledgeService.setAnsweringMode(id, { enhanceWithAi: true });
  expect(knowledgeService.get(id)).toMatchObject({ enhanceWithAi: true, verbatimPassageLimit: 0 });
});

test('a lesson is kept once, and named as one', async () => {
  const text = `${'long '.repeat(20)}\nWhat worked: patience`;
  knowledgeService.captureLesson(text, ['Task']);
  // Lessons are recognised by title alone, so this one is dropped although its tags differ.
  knowledgeService.captureLesson(text, []);
  knowledgeService.captureLesson(' ', []);
  const [lesson, ...others] = knowledgeService.list();
  expect(others).toEqual([]);
  expect(lesson).toMatchObject({ source: 'lesson', tags: ['lesson', 'Task'] });
  // The first line has 99 characters after trimming, over the limit of 80, so 77 are kept and the
  // ellipsis makes 78.
  expect(lesson?.title).toHaveLength(78);
  await knowledgeIndexService.indexDocument(lesson!.id);
  expect(await knowledgeService.contextFor('patience')).toMatch(/^### .+… \(lesson\)\nlong/);
});

test('a context has room for some passages', async () => {
  const page = (word: string) => `${word} ${'x '.repeat(590)}`;
  const pages = Array.from({ length: 7 }, (_, at) => page(`tea${at}`));
  const id = await add('Tea', pages.join('\n\n'));
  const { blocks, context, matched } = await knowledgeService.groundedContextFor('tea3', 7, id);
  // Each block is about 1,190 characters with its heading: five come to about 5,960, and a sixth
  // would pass 6,000. `matched` is counted before that cut.
  expect([blocks, matched]).toEqual([5, 7]);
  expect(context).toMatch(/^### Tea\ntea3/);
  // The budget leaves out the blank lines between blocks; four of them add 8 characters, so 6,008
  // is the most possible.
  expect(context.length).toBeLessThan(6010);
});

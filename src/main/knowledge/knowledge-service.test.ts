import { expect, test, vi } from 'vitest';

import { knowledgeRepo } from '../database/repos/knowledge-repo';
import { knowledgeIndexService } from './knowledge-index-service';
import { knowledgeService } from './knowledge-service';
import { useKnowledge } from './knowledge.fixture';

useKnowledge();

/** Stores a document and waits until it answers questions. */
async function add(title: string, content: string, more = {}) {
  const { id } = await knowledgeService.add({ title, content, ...more });
  expect((await knowledgeIndexService.indexDocument(id)).error).toBeUndefined();
  return id;
}

test('a text answers questions until it is changed or removed', async () => {
  const id = await add('Returns', 'Parcels can be sent back within thirty days.');
  await add('Opening hours', 'The shop opens at nine.');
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
  expect(await knowledgeService.retrieve('parcels')).toMatchObject([{ title: 'Opening hours' }]);
});

test('documents that are named answer with their beginnings when nothing fits', async () => {
  const page = (name: string) => `${name} ${'x'.repeat(900)}`;
  vi.spyOn(knowledgeRepo, 'setEmbeddingSelection');
  const ids = [
    await add('a', `${page('a0')}\n\n${page('a1')}`),
    await add('b', `${page('b0')}\n\n${page('b1')}`),
  ];
  const { hits, matched } = await knowledgeService.retrieveGrounded('Summary?', 3, ids);
  expect([hits.length, matched]).toEqual([3, 3]);
});

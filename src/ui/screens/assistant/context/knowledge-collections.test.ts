/*
 * Checks with nine documents which of them are grouped into collections, and in what order.
 */
import type { KnowledgeDocument } from '#shared/records/knowledge';

import { collectionsOf } from './knowledge-collections';

it('offers documents together that the same model has indexed', () => {
  // The cast allows a document with only the fields that grouping reads.
  const document = (id: string, model: string | null, provider = 'p', status = 'indexed') =>
    ({
      id,
      index: { status, indexEmbeddingModel: model, indexEmbeddingProviderId: provider },
    }) as KnowledgeDocument;
  // Left out are 3, alone with its provider, 4 with a blank provider, 5, still indexing, and 8,
  // without any model.
  const documents = [
    document('1', 'z/model'),
    document('2', 'z/model'),
    document('3', 'z/model', 'other'),
    document('4', 'z/model', ' '),
    document('5', 'z/model', 'p', 'indexing'),
    document('6', 'a'),
    document('7', 'a'),
    document('8', null),
    // Its model did not answer yet.
    { ...document('9', null), embeddingSelection: { providerId: 'p', model: 'a' } },
  ];
  // "a" comes first by name, though its documents come later.
  expect(
    collectionsOf(documents).map(({ id, documents: members }) => [
      id,
      members.map((each) => each.id),
    ]),
  ).toEqual([
    ['embedding-group:p:a', ['6', '7', '9']],
    ['embedding-group:p:z%2Fmodel', ['1', '2']],
  ]);
});

import { hash } from 'node:crypto';

import {
  type KnowledgeDocument,
  type KnowledgeHit,
  VERBATIM_PASSAGE_LIMIT_MAX,
} from '#shared/records/knowledge';

import { knowledgeService } from '../knowledge/knowledge-service';

const PASSAGES = 8;

/** The documents that a question is answered from. */
export interface KnowledgeScope {
  readonly documents: readonly KnowledgeDocument[];
  /** How the user knows them: the title, or "All 3 documents". */
  readonly label: string;
  /** The same documents always have the same key. */
  readonly key: string;
  /** How many passages are looked for. */
  readonly passages: number;
  /** The one document that answers with its own words, without a model. */
  readonly verbatim?: KnowledgeDocument;
}

interface KnowledgeChoice {
  readonly knowledgeDocumentId?: string | null | undefined;
  readonly knowledgeDocumentIds?: readonly string[] | undefined;
}

/** Fails when one of the documents cannot be used: less than the user chose is no answer. */
export function knowledgeScope({
  knowledgeDocumentIds = [],
  knowledgeDocumentId,
}: KnowledgeChoice): KnowledgeScope | undefined {
  const chosen = [...knowledgeDocumentIds, knowledgeDocumentId ?? ''];
  const ids = [...new Set(chosen.map((id) => id.trim()).filter(Boolean))];
  if (ids.length === 0) return undefined;
  const { documents, unavailable } = knowledgeService.resolveRetrievable(ids);
  if (unavailable[0]) {
    throw new Error(`${unavailable[0].reason} Index it on the Knowledge page, then try again.`);
  }
  const models = new Set(
    documents.map(({ index }) =>
      JSON.stringify([index.indexEmbeddingProviderId, index.indexEmbeddingModel]),
    ),
  );
  if (models.size > 1) {
    throw new Error(
      'Combined Knowledge search requires documents indexed by the same embedding Agent and model. Reindex them consistently, or select one document.',
    );
  }
  const [only] = documents;
  if (documents.length > 1 || !only) {
    const label = `All ${documents.length} documents`;
    return { documents, label, key: groupKey(ids), passages: PASSAGES };
  }
  const scope = { documents, label: only.title, key: only.id };
  if (only.enhanceWithAi) return { ...scope, passages: PASSAGES };
  const passages = only.verbatimPassageLimit || VERBATIM_PASSAGE_LIMIT_MAX;
  return { ...scope, passages, verbatim: only };
}

const groupKey = (ids: readonly string[]): string =>
  `knowledge-group:${hash('sha256', ids.toSorted().join('\0')).slice(0, 24)}`;

/** What a document has on a question, word for word. */
export function formatVerbatimPassages(
  title: string,
  hits: readonly Pick<KnowledgeHit, 'content'>[],
): string {
  const count = hits.length;
  if (count === 0) {
    return `Nothing in “${title}” matched that question. This item is set to answer with its own text only, so there is nothing to show — rephrase the question, or turn on “Improve answers with AI” for this item.`;
  }
  const passages = hits.map(({ content }, index) => {
    const [, citation, body = content] =
      /^\s*\[source: (.+)\][^\S\n]*(?:\n([^]*))?$/.exec(content) ?? [];
    const heading = count === 1 ? '**From this document**' : `**Passage ${index + 1} of ${count}**`;
    return [heading, ...(citation ? [`*${citation}*`] : []), '', body.trim()].join('\n');
  });
  const lead =
    count === 1
      ? `Here is the passage from “${title}” that matches:`
      : `Here are the ${count} passages from “${title}” that match:`;
  return `${lead}\n\n${passages.join('\n\n---\n\n')}`;
}

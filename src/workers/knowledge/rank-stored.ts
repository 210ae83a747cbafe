import { DatabaseSync } from 'node:sqlite';

import type { KnowledgeCalls, WordRanking } from '#shared/worker-calls/knowledge';

import { questionWords } from './question-words';

interface Ranking {
  /** What counts as a word. */
  readonly word: RegExp;
  readonly readsTitle: boolean;
  /** What a word adds to the score of a passage that has it. */
  readonly weigh: (word: WordInPassage) => number;
}

interface WordInPassage {
  readonly count: number;
  /** The length of the passage, as a share of the average. */
  readonly length: number;
  readonly passages: number;
  readonly passagesWithWord: number;
}

const K1 = 1.5;
const B = 0.75;

const RANKINGS: Readonly<Record<WordRanking, Ranking>> = {
  /** Okapi BM25: rare words count more, and long passages less. */
  relevance: {
    word: /[a-z0-9]{2,}/g,
    readsTitle: false,
    weigh: ({ count, length, passages, passagesWithWord }) =>
      Math.log(1 + (passages - passagesWithWord + 0.5) / (passagesWithWord + 0.5)) *
      ((count * (K1 + 1)) / (count + K1 * (1 - B + B * length))),
  },
  /** The more often a passage or its title has the words, the better. */
  frequency: {
    word: /[a-z0-9][a-z0-9_-]+/g,
    readsTitle: true,
    weigh: ({ count }) => 1 + Math.log(count),
  },
};

const PASSAGES = `FROM knowledge_chunks AS chunk
  JOIN knowledge_documents AS document ON document.id = chunk.document_id`;

/** Reads all passages of the documents and ranks them by the words of a question, best first. */
export function rankStored({
  databaseFile,
  documentIds,
  question,
  ranking,
  limit,
}: KnowledgeCalls['rankStored']['input']): KnowledgeCalls['rankStored']['result'] {
  const { word, readsTitle, weigh } = RANKINGS[ranking];
  const words = questionWords(question, word);
  if (words.length === 0) return [];
  using db = new DatabaseSync(databaseFile, { readOnly: true });
  const rows = db
    .prepare(
      `SELECT chunk.id, title, content ${PASSAGES}
       JOIN json_each(?) AS wanted ON wanted.value = document.id ORDER BY wanted.key, ordinal`,
    )
    .iterate(JSON.stringify(documentIds));

  const found: { id: string; length: number; counts: ReadonlyMap<string, number> }[] = [];
  const passagesWith = new Map(words.map((wanted) => [wanted, 0]));
  let passages = 0;
  let allLengths = 0;
  for (const { id, title, content } of rows) {
    const text = readsTitle ? `${title} ${content}` : String(content);
    const counts = new Map<string, number>();
    let length = 0;
    for (const [token] of text.toLowerCase().matchAll(word)) {
      length++;
      if (passagesWith.has(token)) counts.set(token, (counts.get(token) ?? 0) + 1);
    }
    passages++;
    allLengths += length;
    for (const token of counts.keys()) passagesWith.set(token, (passagesWith.get(token) ?? 0) + 1);
    if (counts.size > 0) found.push({ id: String(id), length, counts });
  }

  const average = allLengths / passages || 1;
  const scoreOf = ({ length, counts }: (typeof found)[number]) =>
    counts.entries().reduce((score, [token, count]) => {
      const passagesWithWord = passagesWith.get(token) ?? 0;
      return score + weigh({ count, length: length / average, passages, passagesWithWord });
    }, 0);
  const read = db.prepare(`SELECT document_id, content ${PASSAGES} WHERE chunk.id = ?`);
  return found
    .map((passage) => ({ id: passage.id, score: scoreOf(passage) }))
    .toSorted((one, other) => other.score - one.score)
    .slice(0, limit)
    .flatMap(({ id, score }) => {
      const row = read.get(id);
      const documentId = String(row?.['document_id']);
      return row ? [{ documentId, text: String(row['content']), score }] : [];
    });
}

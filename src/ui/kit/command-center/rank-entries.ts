import type { CommandCenterEntry } from '../navigation/command-entry';
import { keepBest } from '../list/keep-best';
import { normalise } from '../select/option-runs';

const MOST_RESULTS = 50;

/** What a word of the query is worth that is found in an entry. The first rule that applies counts. */
const worth: readonly [points: number, applies: (entry: SearchedEntry, word: string) => boolean][] =
  [
    [120, ({ label }, word) => label === word],
    [70, ({ label }, word) => ` ${label}`.includes(` ${word}`)],
    [40, ({ label }, word) => label.includes(word)],
    [25, ({ kind }, word) => kind === word],
    [10, () => true],
  ];

/** The texts in which the words are looked for, as `searchable` makes them. */
interface SearchedEntry {
  readonly label: string;
  readonly kind: string;
  readonly all: string;
}

/** Each key press asks for the same entries again, which may be many thousands. */
const searched = new WeakMap<CommandCenterEntry, SearchedEntry>();

const { compare } = new Intl.Collator();

/** The best entries first. Without a query, they stay in their order. */
export function rankCommandEntries(
  entries: readonly CommandCenterEntry[],
  query: string,
  limit = MOST_RESULTS,
): readonly CommandCenterEntry[] {
  const words = searchable(query).split(/\s+/).filter(Boolean);
  if (words.length === 0) return entries.slice(0, limit);
  // Only the best are kept in order: comparing the labels of all would take too long.
  const best: Scored[] = [];
  for (const entry of entries) {
    const score = scoreCommandEntry(entry, words);
    if (score > 0) keepBest(best, { entry, score }, limit, inOrder);
  }
  return best.map(({ entry }) => entry);
}

interface Scored {
  readonly entry: CommandCenterEntry;
  readonly score: number;
}

/** Among equals a page comes first: there are few, and everybody knows their names. */
const inOrder = ({ entry: one, score }: Scored, { entry: other, score: otherScore }: Scored) =>
  otherScore - score ||
  Number(other.kind === 'navigation') - Number(one.kind === 'navigation') ||
  compare(one.label, other.label);

/** 0 unless every word, as `searchable` makes it, is found somewhere in the entry. */
export function scoreCommandEntry(entry: CommandCenterEntry, words: readonly string[]): number {
  const texts = searchedEntry(entry);
  if (!words.every((word) => texts.all.includes(word))) return 0;
  return words.reduce((score, word) => {
    const [points] = worth.find(([, applies]) => applies(texts, word)) ?? [0];
    return score + points;
  }, 0);
}

function searchedEntry(entry: CommandCenterEntry): SearchedEntry {
  const known = searched.get(entry);
  if (known) return known;
  const { label, kind, description, keywords = '' } = entry;
  const texts = {
    label: searchable(label),
    kind,
    all: searchable([label, kind, description, keywords].join(' ')),
  };
  searched.set(entry, texts);
  return texts;
}

/** Who looks for something may not have its accents on the keyboard. */
const searchable = (text: string) => normalise(text.toLocaleLowerCase());

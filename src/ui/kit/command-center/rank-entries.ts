import type { CommandCenterEntry } from '../navigation/command-entry';

const MOST_RESULTS = 50;

/** What a word of the query is worth that is found in an entry. The first rule that applies counts. */
const worth: readonly [points: number, applies: (entry: SearchedEntry, word: string) => boolean][] =
  [
    [120, ({ label }, word) => label === word],
    [70, ({ label }, word) => label.startsWith(word)],
    [40, ({ label }, word) => label.includes(word)],
    [25, ({ kind }, word) => kind === word],
    [10, () => true],
  ];

/** The texts in which the words are looked for, in lower case. */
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
  const words = query.toLocaleLowerCase().split(/\s+/).filter(Boolean);
  if (words.length === 0) return entries.slice(0, limit);
  return entries
    .map((entry) => ({ entry, score: scoreCommandEntry(entry, words) }))
    .filter(({ score }) => score > 0)
    .toSorted(
      (one, other) => other.score - one.score || compare(one.entry.label, other.entry.label),
    )
    .slice(0, limit)
    .map(({ entry }) => entry);
}

/** 0 unless every word, in lower case, is found somewhere in the entry. */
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
    label: label.toLocaleLowerCase(),
    kind,
    all: [label, kind, description, keywords].join(' ').toLocaleLowerCase(),
  };
  searched.set(entry, texts);
  return texts;
}

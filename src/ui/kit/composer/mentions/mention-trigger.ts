import type { MentionItem } from '#shared/records/mention';

/** An "@" before the caret and what was typed after it. */
export interface MentionTrigger {
  readonly text: string;
  /** The index of the "@". */
  readonly start: number;
  /** The caret. */
  readonly end: number;
}

/** Nothing when the caret isn't in a word that begins with "@". */
export function findMentionTrigger(text: string, caret: number): MentionTrigger | undefined {
  if (caret < 1 || caret > text.length) return undefined;
  const start = text.lastIndexOf('@', caret - 1);
  const query = text.slice(start + 1, caret);
  if (start === -1 || /\s/.test(query)) return undefined;
  const opensWord = start === 0 || /[\s([{]/.test(text.charAt(start - 1));
  return opensWord ? { text: query, start, end: caret } : undefined;
}

/** The best matches first; without a query the catalogue's own order. */
export function rankMentionCandidates(
  catalogue: readonly MentionItem[],
  query: string,
  limit: number,
): MentionItem[] {
  const wanted = query.trim().toLowerCase();
  const rankOf = ({ title, subtitle = '' }: MentionItem) => {
    const place = title.toLowerCase().indexOf(wanted);
    if (place !== -1) return Math.min(place, 1);
    return subtitle.toLowerCase().includes(wanted) ? 2 : 3;
  };
  return catalogue
    .map((item) => ({ item, rank: wanted ? rankOf(item) : 0 }))
    .filter(({ rank }) => rank < 3)
    .toSorted((one, other) => one.rank - other.rank)
    .slice(0, limit)
    .map(({ item }) => item);
}

/** Puts the label and a space in the place of what was typed. */
export function insertMention(
  text: string,
  { start, end }: MentionTrigger,
  label: string,
): { readonly text: string; readonly caret: number } {
  const inserted = `${label} `;
  return {
    text: text.slice(0, start) + inserted + text.slice(end),
    caret: start + inserted.length,
  };
}

import { startOf } from '#shared/text/start-of';

/** As many texts as the budget holds in characters; the last of them may be cut. */
export function withinBudget(texts: readonly string[], budget: number): string[] {
  const kept: string[] = [];
  let left = budget;
  for (const text of texts) {
    if (left <= 0) break;
    kept.push(startOf(text, left));
    left -= text.length;
  }
  return kept;
}

import { setImmediate as nextTurn } from 'node:timers/promises';

const AT_ONCE = 20;

/** Like `map`, for work that would keep everybody else waiting when a list is long. */
export async function mapInTurns<Item, Result>(
  items: readonly Item[],
  work: (item: Item, place: number) => Result,
): Promise<Result[]> {
  const results: Result[] = [];
  for (const [place, item] of items.entries()) {
    if (place % AT_ONCE === AT_ONCE - 1) await nextTurn();
    results.push(work(item, place));
  }
  return results;
}

/**
 * Where a list stands after its items changed, as a number of rows by which it has to move, so that
 * the same ones stay in view. Nothing when it is another list now.
 */
export function rowsMoved<Item>(
  before: readonly Item[],
  after: readonly Item[],
  firstInView: number,
  identify: (item: Item) => unknown,
): number | undefined {
  // The one in view may just have gone. Then the first of all tells how much came before it.
  for (const index of [firstInView, 0]) {
    const item = before[index];
    if (item === undefined) continue;
    const identity = identify(item);
    const now = after.findIndex((candidate) => identify(candidate) === identity);
    if (now !== -1) return now - index;
  }
  return undefined;
}

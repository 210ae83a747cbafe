/**
 * Puts the next one where it belongs among the best, behind all that are as good, and lets go of
 * what is more than the limit. Of many thousands, only those few have to be kept in order.
 */
export function keepBest<T>(
  best: T[],
  next: T,
  limit: number,
  compare: (one: T, other: T) => number,
): void {
  let [low, high] = [0, best.length];
  while (low < high) {
    // The last one first: most are no better.
    const middle = high === best.length ? high - 1 : (low + high) >> 1;
    const other = best[middle];
    if (other !== undefined && compare(other, next) <= 0) low = middle + 1;
    else high = middle;
  }
  if (low === limit) return;
  best.splice(low, 0, next);
  if (best.length > limit) best.pop();
}

/** Whether a connector would take its secrets to somebody who did not have them before. */
export function movesElsewhere(from: string, to: string): boolean {
  const origin = URL.parse(from.trim())?.origin;
  return origin !== undefined && origin !== URL.parse(to.trim())?.origin;
}

/** Orders texts by their characters, which puts ISO 8601 times in the order of time. */
export function compareTexts(one: string, other: string): number {
  if (one === other) return 0;
  return one < other ? -1 : 1;
}

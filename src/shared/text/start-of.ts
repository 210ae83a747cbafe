/** The beginning of a text, at most so long. It never ends with half an emoji. */
export function startOf(text: string, length: number): string {
  const start = text.slice(0, length);
  const endsHalf = start.length < text.length && /[\uD800-\uDBFF]/.test(start.slice(-1));
  return endsHalf ? start.slice(0, -1) : start;
}

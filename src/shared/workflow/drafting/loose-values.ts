/** Reading what a model wrote: a value of the wrong kind counts as missing. */

export const textOf = (value: unknown): string => (typeof value === 'string' ? value : '');

export const flagOf = (value: unknown, fallback: boolean): boolean =>
  typeof value === 'boolean' ? value : fallback;

/** A whole number within the limits, also from a text. Undefined when there is no number. */
export function wholeNumberOf(value: unknown, min: number, max: number): number | undefined {
  const number = typeof value === 'string' && DECIMAL.test(value) ? Number(value) : value;
  if (typeof number !== 'number') return undefined;
  return Math.min(max, Math.max(min, Math.round(number)));
}

const DECIMAL = /^\s*[+-]?(?:\d+\.?\d*|\.\d+)\s*$/;

export function isOneOf<Known extends string>(
  known: readonly Known[],
  text: string,
): text is Known {
  const texts: readonly string[] = known;
  return texts.includes(text);
}

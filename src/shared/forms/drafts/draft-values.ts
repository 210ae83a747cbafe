import { isRecord, plainText } from '#shared/workflow/json-value';

/** Reading the members of a form that a model wrote: what can't be used counts as missing. */

/** The words of a value, or else the fallback. */
export const wordsOf = (value: unknown, fallback = ''): string =>
  (isRecord(value) ? '' : plainText(value || '').trim()) || fallback;

export const textOrNothing = (value: unknown): string | undefined =>
  typeof value === 'string' ? value : undefined;

export const listOf = (value: unknown, most?: number): readonly unknown[] =>
  Array.isArray(value) ? value.slice(0, most) : [];

/** A number cut to a whole one within the bounds. */
export const optionalInteger = (value: unknown, least: number, most: number): number | undefined =>
  typeof value === 'number' && Number.isFinite(value)
    ? Math.min(most, Math.max(least, Math.trunc(value)))
    : undefined;

/** Gives each text once: a taken one gets the smallest number from 2 on that makes it free. */
export function uniqueTexts(taken: ReadonlySet<string> = new Set()): (text: string) => string {
  const given = new Set(taken);
  return (text) => {
    let unique = text;
    for (let number = 2; given.has(unique); number++) unique = `${text}${number}`;
    given.add(unique);
    return unique;
  };
}

/**
 * Names for parts that come to others: who has one of the `known` names keeps it, and nobody else gets
 * it. All others get what was `made` for them, each text once.
 */
export function namesBeside(
  known: readonly string[],
  taken: ReadonlySet<string> = new Set(),
): (given: unknown, made: string) => string {
  const waiting = new Set(known.filter(Boolean));
  const unique = uniqueTexts(new Set([...taken, ...waiting]));
  return (given, made) =>
    typeof given === 'string' && waiting.delete(given) ? given : unique(made);
}

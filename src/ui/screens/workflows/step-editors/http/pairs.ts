import { isRecord, plainText } from '#shared/workflow/json-value';

/** A parameter or a header. The value is a template. */
export interface Pair {
  key: string;
  value: string;
}

const textOf = (value: unknown) => (typeof value === 'string' ? value : '');

/** The pairs that an input holds, as a list or as an object, in a list of their own. */
export function pairsOf(input: unknown): Pair[] {
  if (Array.isArray(input)) {
    return input.map((pair: unknown) =>
      isRecord(pair)
        ? { key: textOf(pair['key']), value: textOf(pair['value']) }
        : { key: '', value: '' },
    );
  }
  if (!isRecord(input)) return [];
  return Object.entries(input).map(([key, value]) => ({ key, value: plainText(value) }));
}

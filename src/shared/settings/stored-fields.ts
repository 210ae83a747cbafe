import { oneOf } from '#shared/one-of';

/** How a setting is kept as text. */
export interface StoredField<Value, Input> {
  /** Undefined stands for a setting that was never stored. Text without meaning gives the default. */
  read(stored: string | undefined): Value;
  /** The text to store, or undefined to keep what is stored. */
  write(input: Input): string | undefined;
}

/** One of several names. Any other one counts as the default. */
export function choice<Choice extends string>(
  choices: readonly Choice[],
  fallback: Choice,
): StoredField<Choice, string> {
  const nearest = (name: string | undefined) => oneOf(name, choices, fallback);
  return { read: nearest, write: nearest };
}

/** A text that an empty one does not replace. */
export const text: StoredField<string, string> = {
  read: (stored = '') => stored,
  write: (value) => value || undefined,
};

export function flag(fallback: boolean): StoredField<boolean, boolean> {
  return {
    read: (stored) => (fallback ? stored !== 'false' : stored === 'true'),
    write: String,
  };
}

export function number(fallback: number): StoredField<number, number> {
  return {
    read(stored) {
      const value = Number(stored || undefined);
      return Number.isNaN(value) ? fallback : value;
    },
    write: String,
  };
}

export function wholeNumber(
  fallback: number,
  { from, to }: { from: number; to: number },
): StoredField<number, number> {
  const limit = (value: number) => Math.min(to, Math.max(from, value));
  return {
    read: (stored) => limit(number(fallback).read(stored)),
    write: (value) => String(limit(Math.trunc(value))),
  };
}

/** A text that may be missing. */
export const optionalText: StoredField<string | null, string | null> = {
  read: (stored) => stored || null,
  write: (text) => text ?? '',
};

/** A record as JSON, made complete whenever it is read or written. */
export function record<Value>(
  normalize: (value: unknown) => Value,
): StoredField<Value, Value | null> {
  return {
    read: (stored) => normalize(parse(stored)),
    write: (value) => (value === null ? undefined : JSON.stringify(normalize(value))),
  };
}

function parse(json: string | undefined): unknown {
  try {
    return json && JSON.parse(json);
  } catch {
    return undefined;
  }
}

/** What reading and writing documents gives. Faults are results, made for the user to read. */

export type FormatName = 'json' | 'xml' | 'html' | 'sql' | 'csv' | 'yaml' | 'unknown';

export interface ParseFault {
  readonly message: string;
  /** Both count from 1, and are there when the fault has a place. */
  readonly line?: number;
  readonly column?: number;
}

export type FormatResult =
  | { readonly ok: true; readonly value: string; readonly format: string }
  | { readonly ok: false; readonly error: ParseFault; readonly format: string };

export const NOTHING_TO_READ: ParseFault = { message: 'There is nothing to read.' };

/** Line and column of an offset. */
export function positionOf(text: string, offset: number): { line: number; column: number } {
  const lines = text.slice(0, Math.max(offset, 0)).split('\n');
  return { line: lines.length, column: (lines.at(-1)?.length ?? 0) + 1 };
}

/** The fault in one sentence, with its place. */
export function describeFault({ message, line, column }: ParseFault): string {
  return line === undefined ? message : `${message} (line ${line}, column ${column})`;
}

/** The result of writing a document that was read, as `source`, without a fault. */
export function written(
  format: FormatName,
  write: () => string,
  source: FormatName = format,
): FormatResult {
  try {
    return { ok: true, value: write(), format };
  } catch (error) {
    // The one limit of the writers is the depth of their own calls.
    if (!(error instanceof RangeError)) throw error;
    return { ok: false, error: { message: 'This document is nested too deeply.' }, format: source };
  }
}

const MAX_INDENT = 100;

/** The blanks in front of a line. */
export function margin(indent: number, depth: number): string {
  return ' '.repeat(Math.min(Math.max(Math.floor(indent), 0), MAX_INDENT) * depth);
}

/** `join` would copy a part of a document once for every part around it. */
export function joinLines(lines: readonly string[]): string {
  const [first = '', ...others] = lines;
  return others.reduce((text, line) => `${text}\n${line}`, first);
}

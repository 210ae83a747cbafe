import {
  describeFault,
  type FormatResult,
  NOTHING_TO_READ,
  type ParseFault,
  written,
} from '#shared/templates/documents/format-result';
import { ParseError, TextReader } from '#shared/templates/documents/text-reader';

/** Reads JSON, and says in plain words where a document breaks. */

export type JsonReading =
  | { readonly ok: true; readonly value: unknown }
  | { readonly ok: false; readonly error: ParseFault };

export function validateJson(text: string): JsonReading {
  if (!text.trim()) return { ok: false, error: NOTHING_TO_READ };
  try {
    return { ok: true, value: JSON.parse(text) };
  } catch {
    return { ok: false, error: findJsonFault(text).faultIn(text) };
  }
}

/** The value of a JSON text. Fails with what is wrong with it, in the same words everywhere. */
export function readJson(text: string): unknown {
  const reading = validateJson(text);
  if (!reading.ok) throw new Error(describeFault(reading.error));
  return reading.value;
}

/** Writes the document anew. JSON knows at most 10 blanks per level. */
export function formatJson(text: string, indent = 2): FormatResult {
  const reading = validateJson(text);
  if (!reading.ok) return { ...reading, format: 'json' };
  return written('json', () => JSON.stringify(reading.value, null, indent));
}

/** The first fault of a text that is not JSON. */
export function findJsonFault(text: string): ParseError {
  try {
    new JsonReader(text).readDocument();
  } catch (error) {
    if (error instanceof ParseError) return error;
    throw error;
  }
  return new ParseError('This is not valid JSON', 0);
}

const MAX_DEPTH = 1000;

const SPACE = /\s*/y;
const STRING = /"[^"\\\n]*(?:\\[^][^"\\\n]*)*"/y;
const LITERAL = /true|false|null|-?\d+(?:\.\d+)?(?:[eE][+-]?\d+)?/y;

/** A little more lenient than JSON: it only looks for faults that it can name. */
class JsonReader extends TextReader {
  readDocument(): void {
    this.readValue(0);
    this.take(SPACE);
    if (!this.isAtEnd) this.fail('There is content after the end of the document');
  }

  private readValue(depth: number): void {
    this.take(SPACE);
    if (this.isAtEnd) this.fail('The document ends before this value is finished');
    if (depth > MAX_DEPTH) this.fail(`Values are nested more than ${MAX_DEPTH} levels deep`);
    const start = this.at;
    if (this.take(/\{/y)) {
      if (!this.take(/\s*\}/y)) this.readMembers('object', '}', start, depth);
    } else if (this.take(/\[/y)) {
      if (!this.take(/\s*\]/y)) this.readMembers('array', ']', start, depth);
    } else if (this.text[start] === '"') {
      this.readString();
    } else if (!this.take(LITERAL)) {
      const character = String.fromCodePoint(this.text.codePointAt(start) ?? 0);
      this.fail(`Unexpected ${JSON.stringify(character)}`);
    }
  }

  private readMembers(kind: string, closing: string, start: number, depth: number): void {
    const skipSpace = () => {
      this.take(SPACE);
      if (this.isAtEnd) this.fail(`This ${kind} is never closed`, start);
    };
    for (;;) {
      skipSpace();
      if (kind === 'object') this.readName();
      this.readValue(depth + 1);
      const end = this.at;
      skipSpace();
      const mark = this.text[this.at];
      if (mark !== ',' && mark !== closing) this.fail(`Expected "," or "${closing}"`, end);
      this.at++;
      if (mark === closing) return;
    }
  }

  private readName(): void {
    if (this.text[this.at] !== '"') this.fail('Expected a quoted property name');
    this.readString();
    const end = this.at;
    if (!this.take(/\s*:/y)) this.fail('Expected ":" after the property name', end);
  }

  private readString(): void {
    if (!this.take(STRING)) this.fail('A string is missing its closing quote');
  }
}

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

/** Writes the document anew, with its fields in their order. */
export function formatJson(text: string, indent = 2): FormatResult {
  const reading = validateJson(text);
  if (!reading.ok) return { ...reading, format: 'json' };
  return written('json', () => layOutJson(text, Math.min(Math.max(Math.floor(indent), 0), 10)));
}

/** The value of a valid text, with numbers that JavaScript can't hold as texts. */
export const readJsonKeepingDigits = (text: string): unknown =>
  JSON.parse(text.replace(TOKEN, (token) => (isInexact(token) ? `"${token}"` : token)));

/** In a valid text: a string, a mark, or else a word or a number. */
const TOKEN = /"[^"\\]*(?:\\.[^"\\]*)*"|[{}[\],:]|[^\s"{}[\],:]+/g;

/** Whether a number may be another one after it was read: an identifier of 19 digits is. */
const isInexact = (token: string): boolean =>
  /^[-\d]/.test(token) && (token.length > 15 || !Number.isFinite(Number(token)));

const writeToken = (token: string): string =>
  /^["\-\d]/.test(token) && !isInexact(token) ? JSON.stringify(JSON.parse(token)) : token;

function layOutJson(text: string, indent: number): string {
  let result = '';
  let depth = 0;
  let isFirst = false;
  const startLine = () => {
    if (indent > 0) result += `\n${' '.repeat(indent * depth)}`;
  };
  for (const [token] of text.matchAll(TOKEN)) {
    const isClosing = token === '}' || token === ']';
    if (isClosing) depth--;
    if (isClosing !== isFirst) startLine();
    isFirst = token === '{' || token === '[';
    if (isFirst && ++depth > MAX_DEPTH) throw new RangeError('Too deep.');
    result += writeToken(token);
    if (token === ',') startLine();
    if (token === ':' && indent > 0) result += ' ';
  }
  return result;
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

/**
 * Reads the object or list that a text may hold at an offset, and notes in `ends` where each object
 * and list on the way ends. Those that it did not get through are noted as undefined. Answers false
 * when the text itself ends in the middle.
 */
export function findJsonEnds(
  text: string,
  offset: number,
  ends: Map<number, number | undefined>,
): boolean {
  const reader = new JsonReader(text, offset, ends);
  try {
    reader.readValue();
  } catch (error) {
    if (!(error instanceof ParseError)) throw error;
    return !reader.isCutOff;
  }
  return true;
}

const MAX_DEPTH = 1000;

const SPACE = /\s*/y;
const STRING = /"[^"\\\n]*(?:\\[^][^"\\\n]*)*"/y;
/** A text that ends in a string, a word or a number, or before the next one begins. */
const CUT = /\s*(?:"(?:[^"\\\n]|\\[^])*\\?|[\w.+-]*)$/y;
const LITERAL = /true|false|null|-?\d+(?:\.\d+)?(?:[eE][+-]?\d+)?/y;

/** A little more lenient than JSON: it only looks for faults that it can name. */
class JsonReader extends TextReader {
  constructor(
    text: string,
    offset = 0,
    private readonly ends = new Map<number, number | undefined>(),
  ) {
    super(text, offset);
  }

  /** Whether the text ended where it could not be read any further. */
  get isCutOff(): boolean {
    CUT.lastIndex = this.at;
    return CUT.test(this.text);
  }

  readDocument(): void {
    this.readValue();
    this.take(SPACE);
    if (!this.isAtEnd) this.fail('There is content after the end of the document');
  }

  readValue(depth = 0): void {
    this.take(SPACE);
    if (this.isAtEnd) this.fail('The document ends before this value is finished');
    if (depth > MAX_DEPTH) this.fail(`Values are nested more than ${MAX_DEPTH} levels deep`);
    const start = this.at;
    const opening = this.take(/[{[]/y);
    if (opening) {
      this.ends.set(start, undefined);
      if (opening === '{') this.readMembers('object', '}', start, depth);
      else this.readMembers('array', ']', start, depth);
      this.ends.set(start, this.at);
    } else if (this.text[start] === '"') {
      this.readString();
    } else if (!this.take(LITERAL)) {
      const character = String.fromCodePoint(this.text.codePointAt(start) ?? 0);
      this.fail(`Unexpected ${JSON.stringify(character)}`);
    }
  }

  private readMembers(kind: string, closing: string, start: number, depth: number): void {
    if (this.take(closing === '}' ? /\s*\}/y : /\s*\]/y)) return;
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

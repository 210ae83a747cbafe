import {
  describeFault,
  faultAt,
  type FormatResult,
  NOTHING_TO_READ,
  type ParseFault,
  written,
} from '#shared/templates/documents/format-result';

/** Reads JSON, and says in plain words where a document breaks. */

export type JsonReading =
  | { readonly ok: true; readonly value: unknown }
  | { readonly ok: false; readonly error: ParseFault };

export function validateJson(text: string): JsonReading {
  if (!text.trim()) return { ok: false, error: NOTHING_TO_READ };
  try {
    return { ok: true, value: JSON.parse(text) };
  } catch {
    const { message, offset } = findJsonFault(text);
    return { ok: false, error: faultAt(text, message, offset) };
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

interface JsonFault {
  readonly message: string;
  readonly offset: number;
}

/** The first fault of a text that is not JSON. Goes through nested values without calling itself. */
export function findJsonFault(text: string): JsonFault {
  const open: number[] = [];
  let at = 0;

  const fault = (message: string, offset = at): JsonFault => ({ message, offset });
  const take = (pattern: RegExp): string | undefined => {
    pattern.lastIndex = at;
    const found = pattern.exec(text)?.[0];
    at += found?.length ?? 0;
    return found;
  };
  /** Where reading goes on after a value, or the fault there. */
  const closeValues = (): JsonFault | undefined => {
    for (let start = open.at(-1); start !== undefined; start = open.at(-1)) {
      const end = at;
      take(SPACE);
      if (at === text.length) return neverClosed(start);
      if (take(/,/y)) return undefined;
      const closing = text[start] === '{' ? '}' : ']';
      if (text[at] !== closing) return fault(`Expected "," or "${closing}"`, end);
      at++;
      open.pop();
    }
    take(SPACE);
    if (at < text.length) return fault('There is content after the end of the document');
    return fault('This is not valid JSON', 0);
  };
  const neverClosed = (start: number) =>
    fault(`This ${text[start] === '{' ? 'object' : 'array'} is never closed`, start);

  for (;;) {
    take(SPACE);
    const container = open.at(-1);
    if (container !== undefined) {
      if (at === text.length) return neverClosed(container);
      if (text[container] === '{') {
        const start = at;
        if (text[at] !== '"') return fault('Expected a quoted property name');
        if (!take(STRING)) return fault('A string is missing its closing quote', start);
        const end = at;
        take(SPACE);
        if (!take(/:/y)) return fault('Expected ":" after the property name', end);
        take(SPACE);
      }
    }
    if (at === text.length) return fault('The document ends before this value is finished');
    const start = at;
    if (take(/[{[]/y)) {
      open.push(start);
      if (!take(text[start] === '{' ? /\s*\}/y : /\s*\]/y)) continue;
      open.pop();
    } else if (text[at] === '"') {
      if (!take(STRING)) return fault('A string is missing its closing quote');
    } else if (!take(LITERAL)) {
      const [character] = text.slice(at);
      return fault(`Unexpected ${JSON.stringify(character)}`);
    }
    const end = closeValues();
    if (end) return end;
  }
}

const SPACE = /\s*/y;
const STRING = /"[^"\\\n]*(?:\\[^][^"\\\n]*)*"/y;
const LITERAL = /true|false|null|-?\d+(?:\.\d+)?(?:[eE][+-]?\d+)?/y;

import { isDiagramObject } from '#shared/templates/values';
import { isRecord, parseExactJson } from '#shared/workflow/json-value';
import { unsafeVariableKeys } from '#shared/workflow/result-key';

/** Reading values by path, such as "items[0].name". Only the data's own keys can be read. */

/** On a single diagram, the names under which a form keeps several all mean that one. */
const DIAGRAM_NAMES = new Set(['sequence', 'flow', 'state', 'class', 'gantt', 'erd']);

/** The names of a path and, as numbers, its list positions. */
export function tokenisePath(path: string): (string | number)[] {
  return path.split('.').flatMap((segment) => {
    const [, name = '', positions] = /^([^[\]]*)((?:\[\d+\])+)$/.exec(segment) ?? [];
    if (!positions) return [segment];
    const indexes = positions.slice(1, -1).split('][').map(Number);
    return name ? [name, ...indexes] : indexes;
  });
}

/** Finds a value in the data, or undefined. */
export type Reader = (source: unknown) => unknown;

/**
 * Prepares a path once for many reads. On its way, a key that itself holds dots comes first, such as
 * the column "Nr." of a row.
 */
export function readerOf(path: string): Reader {
  if (path === '') return (source) => source;
  if (path.split('.').some((part) => unsafeVariableKeys.has(part))) return () => undefined;
  const tokens = tokenisePath(path);
  if (tokens.length === 1 && tokens[0] === path) {
    // Most paths are one name.
    return (source) => (hasOwn(source, path) ? source[path] : step(source, path));
  }
  const isOfResults = tokens[0] === 'results';
  const parts = path.split('.').map((segment, index, segments) => {
    const rest = segments.slice(index).join('.');
    // Further down, a name without dots is one for `step`, which takes "0" for no position of a list.
    return {
      names: tokenisePath(segment),
      key: index < 2 || rest.includes('.') ? rest : undefined,
    };
  });
  const [first = ''] = path.split('.', 1);
  const rest = parts[1]?.key;
  return (source) => {
    // The item of a loop may be a list itself. Further down, "0" is no position.
    if (rest !== undefined && Array.isArray(source) && hasOwn(source, first)) {
      const item = source[first];
      if (hasOwn(item, rest)) return item[rest];
    }
    let value = source;
    let depth = 0;
    for (const { names, key } of parts) {
      if (key !== undefined && hasOwn(value, key)) return value[key];
      for (const name of names) {
        const isResult = isOfResults && depth++ === 2;
        value = step(isResult ? answeredObject(value) : value, name);
      }
    }
    return value;
  };
}

let lastAnswer: { readonly text: string; readonly value: unknown } = { text: '', value: '' };

/**
 * A model that was asked for fields answers with a text of them. The object of one that is nothing
 * else, or has it in its only code block; all other values as they are.
 */
function answeredObject(text: unknown): unknown {
  if (typeof text !== 'string' || !text.includes('{')) return text;
  // Several fields are read one after the other.
  if (text === lastAnswer.text) return lastAnswer.value;
  const blocks = text.split(/^[ \t]*```.*$/m);
  const value = parseExactJson(blocks.length === 3 ? (blocks[1] ?? '') : text);
  lastAnswer = { text, value: isRecord(value) ? value : text };
  return lastAnswer.value;
}

function step(value: unknown, token: string | number): unknown {
  if (Array.isArray(value)) {
    return token === 'length' ? value.length : typeof token === 'number' ? value[token] : undefined;
  }
  if (typeof token === 'number') return undefined;
  if (!isRecord(value) || unsafeVariableKeys.has(token)) return undefined;
  if (DIAGRAM_NAMES.has(token) && isDiagramObject(value)) return value;
  return Object.hasOwn(value, token) ? value[token] : undefined;
}

/** Whether a record or a list has the key itself. */
export function hasOwn<Key extends string>(
  value: unknown,
  key: Key,
): value is Record<Key, unknown> {
  return typeof value === 'object' && value !== null && Object.hasOwn(value, key);
}

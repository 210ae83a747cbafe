import { redactSensitiveData } from '#shared/redaction/sensitive-text';
import { isKeyName, isTyped } from '#shared/redaction/typed-keys';
import { isRecord } from '#shared/workflow/json-value';

/** Data in which marks stand where somebody typed keys, and what each mark stands for. */
export interface MarkedKeys {
  readonly marked: unknown;
  readonly keys: ReadonlyMap<string, string>;
}

/** Whoever gets the data can work with it all the same, and `withKeys` puts the keys back. */
export function markTypedKeys(value: unknown): MarkedKeys {
  const marks = new Map<string, string>();
  const markOf = (key: string): string => {
    const mark = marks.get(key) ?? `[typed key ${marks.size + 1}]`;
    marks.set(key, mark);
    return mark;
  };
  const copy = (part: unknown, name = ''): unknown => {
    if (typeof part === 'string') return markText(part, name, markOf);
    if (Array.isArray(part)) return part.map((item: unknown) => copy(item, name));
    if (!isRecord(part)) return part;
    // Headers and parameters are pairs, of which one names the other.
    const pairName = typeof part.key === 'string' ? part.key : '';
    return Object.fromEntries(
      Object.entries(part).map(([key, member]) => [
        key,
        copy(member, key === 'value' && pairName ? pairName : key),
      ]),
    );
  };
  const marked = copy(value);
  return { marked, keys: new Map(Array.from(marks, ([key, mark]) => [mark, key])) };
}

/** Whether somebody typed a key into the data. */
export const holdsTypedKeys = (value: unknown): boolean => markTypedKeys(value).keys.size > 0;

/** Puts the keys back into a text of JSON. */
export function withKeys(json: string, { keys }: MarkedKeys): string {
  return json.replace(/\[typed key \d+\]/g, (mark) => {
    const key = keys.get(mark);
    return key === undefined ? mark : JSON.stringify(key).slice(1, -1);
  });
}

function markText(text: string, name: string, markOf: (key: string) => string): string {
  if (isKeyName(name) && isTyped(text)) return markOf(text);
  // This word is written anew before its token.
  const [start = '', ...others] = redactSensitiveData(text).split(/(?:Bearer )?\[REDACTED\w*\]/);
  let marked = start;
  let position = start.length;
  for (const [index, part] of others.entries()) {
    const isLast = index === others.length - 1;
    const end = isLast ? text.length - part.length : text.indexOf(part, position + 1);
    // Rather all of the text is hidden than a key in it shown.
    if (end < position) return markOf(text);
    const [, scheme = '', key = ''] = /^(bearer\s+)?([^]*)$/i.exec(text.slice(position, end)) ?? [];
    marked += scheme + markAround(key, markOf) + part;
    position = end + part.length;
  }
  return marked;
}

/** What a template brings is no key, nor is the name before it. One may stand beside them. */
const markAround = (text: string, markOf: (key: string) => string): string =>
  text
    .split(/(\{\{[^}]*\}\})/)
    .map((part, index) =>
      index % 2 === 1 || /^\W*(?:[\w.-]+=)?$/.test(part) ? part : markOf(part),
    )
    .join('');

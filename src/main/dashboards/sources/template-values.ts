import { type DateRange, resolveRelativeDateRange } from '#shared/dashboards/date-range';
import { calendarDay, twoDigits } from '#shared/dashboards/date-value';
import { isBlank, valueText } from '#shared/dashboards/record-value';
import type { ValuePlace } from '#shared/templates/value-places';

/** What the `{{ }}` of a source may name, by their keys. */
export type TemplateParameters = Readonly<Record<string, unknown>>;

export type ResolvedToken =
  | { readonly kind: 'list'; readonly values: readonly string[] }
  | { readonly kind: 'value'; readonly value: unknown }
  | { readonly kind: 'missing' };

const MISSING: ResolvedToken = { kind: 'missing' };

/**
 * The value of one `{{ token }}`: a filter's value, its items ("region.list"), or an end of the time
 * that it spans ("period.from", "period.to", and with the time of day "period.start", "period.end").
 * `guess` makes up a value for what has none, so that a source can show its fields.
 */
export function resolveTemplateToken(
  token: string,
  parameters: TemplateParameters,
  guess = false,
): ResolvedToken {
  const key = cleanKey(token);
  const valueOf = (name: string) =>
    Object.hasOwn(parameters, name) ? parameters[name] : undefined;
  const [, base = '', part = ''] = /^(.*)\.(list|from|to|start|end)$/.exec(key) ?? [];
  if (part === 'list' && !Object.hasOwn(parameters, key)) {
    return { kind: 'list', values: itemsOf(valueOf(base)) };
  }
  if (part && part !== 'list' && isBlank(valueOf(key))) {
    const bound = boundOf(valueOf(base), part);
    if (bound !== undefined) return { kind: 'value', value: bound };
  }
  const value = [valueOf(key), valueOf(token.trim())].find((one) => !isBlank(one));
  if (value !== undefined) return { kind: 'value', value };
  return guess ? { kind: 'value', value: guessedValue(key) } : MISSING;
}

const cleanKey = (token: string): string =>
  token
    .trim()
    .replace(/^(?:filters|input\.params)\./, '')
    .replace(/^filters\[(['"])(.*?)\1\]/, '$2');

export const itemsOf = (value: unknown): string[] =>
  (Array.isArray(value) ? value : typeof value === 'string' ? value.split(',') : [])
    .map((item) => valueText(item).trim())
    .filter(Boolean);

const OPEN_BOUNDS: Readonly<Record<string, string>> = {
  from: '1970-01-01',
  to: '9999-12-31',
  start: '1970-01-01T00:00:00',
  end: '9999-12-31T23:59:59',
};

/** Undefined when the value is no span of time. */
function boundOf(value: unknown, part: string): string | undefined {
  const range: DateRange | 'all' | undefined = isBlank(value)
    ? 'all'
    : resolveRelativeDateRange(value);
  if (range === undefined || range === 'all') return range && OPEN_BOUNDS[part];
  const date = part === 'from' || part === 'start' ? range.start : range.end;
  const day = calendarDay(date);
  if (part === 'from' || part === 'to') return day;
  const time = [date.getHours(), date.getMinutes(), date.getSeconds()].map(twoDigits);
  return `${day}T${time.join(':')}`;
}

const GUESSES: readonly (readonly [RegExp, () => string])[] = [
  [/id|num|count/, () => '1'],
  [/status/, () => 'available'],
  [/date/, () => new Date().toISOString().slice(0, 10)],
  [/limit/, () => '10'],
  [/search|query|name/, () => 'test'],
];

/** A value that a service is likely to take for a parameter of that name. */
export const guessedValue = (key: string): string =>
  GUESSES.find(([pattern]) => pattern.test(key.toLowerCase()))?.[1]() ?? '1';

const TOKEN = /\{\{\s*([\w.[\]'"]+)\s*\}\}/g;

/** Fills the `{{ }}` of a text in, each value as it can stand in its place. */
export function resolveTemplateVariables(
  text: string,
  parameters: TemplateParameters,
  place: ValuePlace = inPlainText,
  guess = false,
): string {
  let filled = '';
  let done = 0;
  for (const { 0: written, 1: token = '', index } of text.matchAll(TOKEN)) {
    filled += place.text(text.slice(done, index));
    filled += place.value(textOf(resolveTemplateToken(token, parameters, guess)));
    done = index + written.length;
  }
  return filled + place.text(text.slice(done));
}

function textOf(token: ResolvedToken): string {
  if (token.kind === 'missing') return '';
  if (token.kind === 'value') return valueText(token.value);
  // As the query languages of many services write a list.
  return token.values.map((value) => `'${escapeQueryText(value)}'`).join(', ') || "''";
}

const escapeQueryText = (text: string): string =>
  text.replaceAll("'", "''").replace(/;|--|\/\*/g, '');

export const inPlainText: ValuePlace = {
  text: (written) => written,
  value: valueText,
};

/** A header ends with its line. */
export const inHeader: ValuePlace = {
  text: (written) => written,
  value: (value) => valueText(value).replace(/[\r\n\0]+/g, ' '),
};

/** A value names a file or a folder, and never leads to another place. */
export const inFilePath: ValuePlace = {
  text: (written) => written,
  value(value) {
    const name = valueText(value);
    if (!/[/\\\0]/.test(name) && !name.includes('..')) return name;
    throw new Error(
      `The filter value "${name}" cannot be part of a file's path. Use a name without slashes and "..".`,
    );
  },
};

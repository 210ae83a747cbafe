import type { DatabaseEngine } from '#shared/records/data-source';
import { startOf } from '#shared/text/start-of';

import type { ColumnType } from '../catalogue';

/** Binds a value and answers its marker. */
type Mark = (value: unknown) => string;

interface ValueRules {
  /** Whether the statement has to know the types of its columns, by what it writes and compares. */
  needsTypes(written: readonly unknown[], compared: readonly unknown[]): boolean;
  /** What stands for a value in the statement, as a column of the type takes it. */
  place(value: unknown, type: string, mark: Mark): string;
}

/** Engines that take some values only in a form of their own. */
const RULES: Readonly<Partial<Record<DatabaseEngine, ValueRules>>> = {
  /** As it is, a list becomes an array of the database, which is no JSON. */
  postgres: {
    needsTypes: (written) => written.some(Array.isArray),
    place: (value, type, mark) =>
      mark(Array.isArray(value) && /^jsonb?$/.test(type) ? JSON.stringify(value) : value),
  },

  /** Times refuse moments as others write them, and every text without digits equals the number 0. */
  mysql: {
    needsTypes: (written, compared) =>
      [...written, ...compared].some(isMoment) || compared.some(isNumeric),
    place(value, type, mark) {
      if (isMoment(value) && /^(?:date|datetime|timestamp)$/.test(type)) {
        return `CONVERT_TZ(${mark(plainTime(value))}, '+00:00', @@session.time_zone)`;
      }
      const isText = /char|text|enum|set|binary|blob/.test(type);
      return mark(isNumeric(value) && isText ? `${+value}` : value);
    },
  },

  /** Texts are times only in the format that the server was set up with. */
  oracle: {
    needsTypes: (written, compared) => [...written, ...compared].some(isTime),
    place(value, type, mark) {
      if (!isTime(value) || !/^(?:DATE|TIMESTAMP)/.test(type)) return mark(value);
      const text = plainTime(value);
      const time = `TO_TIMESTAMP(${mark(text)}, '${ORACLE_FORMATS[text.length] ?? 'YYYY-MM-DD HH24:MI:SS.FF'}')`;
      return value.endsWith('Z') && type.includes('TIME ZONE') ? `FROM_TZ(${time}, 'UTC')` : time;
    },
  },

  /**
   * Its old types refuse microseconds. Where a login's language writes days first, they also take
   * "2026-04-03" for 4 March, but never "20260403".
   */
  mssql: {
    needsTypes: (written, compared) => [...written, ...compared].some(isTime),
    place(value, type, mark) {
      if (!isTime(value) || !/^(?:small)?datetime$/.test(type)) return mark(value);
      const time = value.replace(/(\.\d{3})\d+/, '$1');
      return mark(time.replace(/^(\d{4})-(\d\d)-(\d\d)(?!T)/, '$1$2$3'));
    },
  },
};

/** By the length of the text. */
const ORACLE_FORMATS: Readonly<Record<number, string>> = {
  10: 'YYYY-MM-DD',
  16: 'YYYY-MM-DD HH24:MI',
  19: 'YYYY-MM-DD HH24:MI:SS',
};

const isMoment = (value: unknown): value is string =>
  typeof value === 'string' && /^\d{4}-\d\d-\d\dT\d\d:\d\d(?::\d\d(?:\.\d+)?)?Z$/.test(value);

/** A day, also without a time. */
const isTime = (value: unknown): value is string =>
  typeof value === 'string' &&
  /^\d{4}-\d\d-\d\d(?:[T ]\d\d:\d\d(?::\d\d(?:\.\d+)?)?Z?)?$/.test(value);

const plainTime = (time: string): string => time.replace('T', ' ').replace('Z', '');

/**
 * "03.04.2026" is 3 April wherever days are written so, but a server may take it for 4 March. In SQLite
 * a day is a text like every other one.
 */
const DOTTED_DAY = /^(\d{1,2})\.(\d{1,2})\.(\d{4})(?!\d),?/;

const isDottedDay = (value: unknown): value is string =>
  typeof value === 'string' && DOTTED_DAY.test(value);

const withYearFirst = (day: string): string =>
  day.replace(DOTTED_DAY, (_, date: string, month: string, year: string) =>
    [year, month.padStart(2, '0'), date.padStart(2, '0')].join('-'),
  );

const isNumeric = (value: unknown): value is number | boolean =>
  typeof value === 'number' || typeof value === 'boolean';

const NUMBERS =
  /^(?:unsigned )?(?:(?:tiny|small|medium|big)?int(?:eger)?\d?\b|num|dec|float|double|real|(?:small)?money|binary_)/i;
const TIMES_AND_FLAGS = /^(?:bool|bit|date|time|smalldatetime|year)/i;

/** These two would compare a text with a number all the same, and find rows that nobody meant. */
const COMPARES_ANYTHING: readonly DatabaseEngine[] = ['mysql', 'sqlite'];

const isNumber = (text: string): boolean => text.trim() !== '' && !Number.isNaN(Number(text));

export const needsColumnTypes = (
  engine: DatabaseEngine,
  written: readonly unknown[],
  compared: readonly unknown[],
): boolean =>
  written.includes('') ||
  (engine !== 'sqlite' && (written.some(isDottedDay) || compared.some(isDottedDay))) ||
  (RULES[engine]?.needsTypes(written, compared) ?? false);

/** Whether a condition that chooses rows to change needs to know what its column holds. */
export const needsNumberCheck = (engine: DatabaseEngine, value: unknown): boolean =>
  COMPARES_ANYTHING.includes(engine) && typeof value === 'string' && !isNumber(value);

export function assertComparable(name: string, value: unknown, { type }: ColumnType): void {
  if (typeof value !== 'string' || isNumber(value) || !NUMBERS.test(type)) return;
  throw new Error(
    `Invalid condition: "${name}" holds numbers, and "${startOf(value, 60)}" is none. Nothing was changed.`,
  );
}

/** A value that is written. A field that somebody left blank is no number, no time, and no yes or no. */
export const writtenValue = (value: unknown, { type, required }: ColumnType): unknown =>
  value === '' && !required && (NUMBERS.test(type) || TIMES_AND_FLAGS.test(type)) ? null : value;

export function placeValue(
  engine: DatabaseEngine,
  given: unknown,
  type: string,
  mark: Mark,
): string {
  const isDay = engine !== 'sqlite' && /^(?:date|timestamp|smalldate)/i.test(type);
  const value = isDay && isDottedDay(given) ? withYearFirst(given) : given;
  return RULES[engine]?.place(value, type, mark) ?? mark(value);
}

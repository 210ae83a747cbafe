import type { DatabaseEngine } from '#shared/records/data-source';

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

const isNumeric = (value: unknown): value is number | boolean =>
  typeof value === 'number' || typeof value === 'boolean';

export const needsColumnTypes = (
  engine: DatabaseEngine,
  written: readonly unknown[],
  compared: readonly unknown[],
): boolean => RULES[engine]?.needsTypes(written, compared) ?? false;

export const placeValue = (
  engine: DatabaseEngine,
  value: unknown,
  type: string,
  mark: Mark,
): string => RULES[engine]?.place(value, type, mark) ?? mark(value);

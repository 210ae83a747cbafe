import { isBlank } from '#shared/dashboards/record-value';
import { inDecimals, inLatin, inThousands, readAmount } from '#shared/text/grouped-number';

export type ReadValue = (value: unknown) => unknown;

/**
 * Makes days such as "2027-01-05" and numbers such as "1250.5" of what a column holds, if its country
 * writes them in another way. "05/01/2027" may be a day of May, and "1,250" a little more than one:
 * only the other values of the column tell it.
 */
export function columnReader(values: readonly unknown[]): ReadValue | undefined {
  if (hasDayFirst(values)) return plainDay;
  return hasDecimalCommas(values) ? plainNumber : undefined;
}

/** "31/01/2027" or "31-01-2027", perhaps with a time such as "14:30" or "2:30 pm". */
const WRITTEN_DAY =
  /^(\d{1,2})(?:\/(\d{1,2})\/(\d{4}|\d{2})|-(\d{1,2})-(\d{4}))(?:,?\s+(\d{1,2})[:.](\d{2}(?:[:.]\d{2})?)(?:\s?([ap])\.?\s?m\.?)?)?$/i;

const partsOf = (value: unknown) => {
  const written = typeof value === 'string' && WRITTEN_DAY.exec(inLatin(value).trim());
  if (!written) return undefined;
  const [, day = '', slashed, shortYear, dashed, longYear = '', hour, minutes = '', half] = written;
  const hours = half ? (Number(hour) % 12) + (/p/i.test(half) ? 12 : 0) : hour;
  const time = hour && `${String(hours).padStart(2, '0')}:${minutes.replace('.', ':')}`;
  return { day, month: slashed ?? dashed ?? '', year: shortYear ?? longYear, time };
};

/** Only a day after the twelfth tells it. */
function hasDayFirst(values: readonly unknown[]): boolean {
  let isSure = false;
  for (const value of values) {
    if (isBlank(value)) continue;
    const written = partsOf(value);
    if (!written || Number(written.month) > 12) return false;
    isSure ||= Number(written.day) > 12;
  }
  return isSure;
}

function plainDay(value: unknown): unknown {
  const written = partsOf(value);
  if (!written) return value;
  const { day, month, year, time } = written;
  const date = [year.padStart(4, '20'), month.padStart(2, '0'), day.padStart(2, '0')].join('-');
  return time ? `${date} ${time}` : date;
}

const DIGITS = /\d[\d.,\s'’]*/;

/** The digits and marks of an amount such as "1.250,50 €". */
const digitsOf = (text: string) =>
  readAmount(text) === undefined ? '' : (DIGITS.exec(text)?.[0].replace(/[\s'’]/g, '') ?? '');

/** Only a number such as "7,5" or "1.250,50" tells it. */
function hasDecimalCommas(values: readonly unknown[]): boolean {
  // Most columns have none, and many have a hundred thousand values.
  if (!values.some((value) => typeof value === 'string' && value.includes(','))) return false;
  let isSure = false;
  for (const value of values) {
    // Beside numbers there may be words such as "none".
    if (typeof value !== 'string' || !/\d/.test(value)) continue;
    const digits = digitsOf(value);
    if (inDecimals(digits) === undefined) return false;
    isSure ||= digits.includes(',') && inThousands(digits) === undefined;
  }
  return isSure;
}

export const plainNumber = (value: unknown): unknown =>
  typeof value === 'string' && inDecimals(digitsOf(value)) !== undefined
    ? value.replace(DIGITS, (digits) => digits.replaceAll('.', '').replace(',', '.'))
    : value;

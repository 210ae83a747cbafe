import { inThousands, numberReader } from '#shared/text/grouped-number';

/** Reads what people write in a column as numbers, so that it can be put in order. */
type Reading = (text: string) => number | undefined;

const amount =
  (read: Reading): Reading =>
  (text) =>
    read(text.replace(/\s*\p{Sc}\s*/u, ''));

/** Days with perhaps a time, by the places of the day and the month. */
const day =
  (pattern: RegExp, dayFirst: boolean): Reading =>
  (text) => {
    const parts = pattern
      .exec(text)
      ?.slice(1)
      .map((part) => Number(part || 0));
    if (!parts) return undefined;
    const [first = 0, second = 0, year = 0, hour = 0, minute = 0] = parts;
    const [date, month] = dayFirst ? [first, second] : [second, first];
    if (date < 1 || date > 31 || month < 1 || month > 12) return undefined;
    return (((year * 12 + month) * 31 + date) * 24 + hour) * 60 + minute;
  };

const TIME = String.raw`(?:,?\s+(\d{1,2}):(\d{2})(?::\d{2})?)?`;
const DOTTED = new RegExp(String.raw`^(\d{1,2})\.(\d{1,2})\.(\d{4}|\d{2})?${TIME}$`);
const SLASHED = new RegExp(String.raw`^(\d{1,2})/(\d{1,2})/(\d{4}|\d{2})${TIME}$`);

const inAmounts = amount(inThousands);

const READINGS: readonly Reading[] = [
  inAmounts,
  amount(numberReader('.', ',')),
  day(DOTTED, true),
  day(SLASHED, true),
  day(SLASHED, false),
];

/** The one way in which all of a column can be read. Undefined where there is none, or several days. */
export function columnReading(texts: readonly string[]): Reading | undefined {
  const written = texts.filter(Boolean);
  const [only, ...others] = READINGS.filter((read) =>
    written.every((text) => read(text) !== undefined),
  );
  const isClear = others.length === 0 || only === inAmounts;
  return written.length > 0 && isClear ? only : undefined;
}

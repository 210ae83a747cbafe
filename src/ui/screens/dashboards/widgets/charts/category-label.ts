import { valueText } from '#shared/dashboards/record-value';
import { shortened } from '#shared/text/start-of';

const MONTHS = ['Jan', 'Feb', 'Mar', 'Apr', 'May', 'Jun', 'Jul', 'Aug', 'Sep', 'Oct', 'Nov', 'Dec'];
/** Letters of a name where there is little room for it. */
const SHORT = 18;

/** The periods that records are grouped by, each with its short form. */
const PERIODS: readonly (readonly [
  pattern: RegExp,
  label: (parts: readonly string[]) => string | undefined,
])[] = [
  [
    /^\d{4}-(\d\d)-(\d\d)(?:[ T](\d\d:\d\d).*)?$/s,
    ([month, day, time]) => (time && time !== '00:00' ? time : monthText(month, Number(day))),
  ],
  [/^\d\d(\d\d)-(\d\d)$/, ([year, month]) => monthText(month, `'${year}`)],
  [/^\d{4}-W(\d\d)$/, ([week]) => `W${Number(week)}`],
  [/^\d\d(\d\d)-Q(\d)$/, ([year, quarter]) => `Q${quarter} '${year}`],
];

const monthText = (month: string | undefined, rest: string | number) => {
  const name = MONTHS[Number(month) - 1];
  return name && `${name} ${rest}`;
};

/** A group's name as it fits beside or below a chart. */
export function categoryLabel(value: unknown, longest = SHORT): string {
  const text = valueText(value).replace(/\s+/g, ' ');
  for (const [pattern, label] of PERIODS) {
    const parts = pattern.exec(text);
    const short = parts && label(parts.slice(1));
    if (short) return short;
  }
  return shortened(text, longest);
}

/** Days that are all the first of a month stand for the whole months. */
export const areMonths = (categories: readonly string[]): boolean =>
  categories.length > 1 && categories.every((day) => /^\d{4}-\d\d-01$/.test(day));

/** For axes, which hand over the position of the group as well. */
export const shortCategoryLabel = (value: unknown): string => categoryLabel(value);

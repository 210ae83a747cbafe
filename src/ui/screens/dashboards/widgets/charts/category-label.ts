import { valueText } from '#shared/dashboards/record-value';
import { shortened } from '#shared/text/start-of';

const MONTHS = ['Jan', 'Feb', 'Mar', 'Apr', 'May', 'Jun', 'Jul', 'Aug', 'Sep', 'Oct', 'Nov', 'Dec'];
const LONGEST = 18;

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

/** A group's name as it fits below a chart. */
export function shortCategoryLabel(value: unknown): string {
  const text = valueText(value).replace(/\s+/g, ' ');
  for (const [pattern, label] of PERIODS) {
    const parts = pattern.exec(text);
    const short = parts && label(parts.slice(1));
    if (short) return short;
  }
  return shortened(text, LONGEST);
}

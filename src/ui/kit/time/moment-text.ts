const clock = { hour: 'numeric', minute: '2-digit' } as const;
const day = { month: 'short', day: 'numeric' } as const;

/**
 * How exactly a time is said:
 *
 *   clock      7:03 PM
 *   seconds    7:03:21 PM
 *   day        Dec 21
 *   moment     Dec 21, 7:03 PM
 *   coming     Mon, Dec 21, 7:03 PM
 *   exact      Dec 21, 7:03:21 PM
 *   full       Monday, December 21, 2026, 7:03:21 PM, for tooltips and what is kept
 *
 * What is far away has its year: "Dec 21, 2024". A moment then goes without the clock.
 */
const PARTS = {
  clock,
  seconds: { ...clock, second: '2-digit' },
  day,
  moment: { ...day, ...clock },
  coming: { weekday: 'short', ...day, ...clock },
  exact: { ...day, ...clock, second: '2-digit' },
  full: {
    weekday: 'long',
    year: 'numeric',
    month: 'long',
    day: 'numeric',
    ...clock,
    second: '2-digit',
  },
} satisfies Readonly<Record<string, Intl.DateTimeFormatOptions>>;

export type TimeForm = keyof typeof PARTS;

/** The words are ours, the clock is the user's: 12 or 24 hours, as the system has it. */
const { hourCycle } = new Intl.DateTimeFormat(undefined, clock).resolvedOptions();

/** So long before or after today, a month could be that of another year. */
const FAR = 300 * 24 * 3_600_000;

const formats = new Map<string, Intl.DateTimeFormat>();

function formatOf(form: TimeForm, withYear: boolean): Intl.DateTimeFormat {
  const key = `${form} ${withYear}`;
  const known = formats.get(key);
  if (known) return known;
  const parts = { ...PARTS[form], ...(withYear && { year: 'numeric' as const }) };
  const format = new Intl.DateTimeFormat('en-US', { ...parts, hourCycle });
  formats.set(key, format);
  return format;
}

/** A time in words, the same on every screen. An empty text for what is no time. */
export function momentText(
  time: string | number | Date | null | undefined,
  form: TimeForm = 'moment',
  now = new Date(),
): string {
  if (time === null || time === undefined || time === '') return '';
  const at = new Date(time);
  if (Number.isNaN(at.getTime())) return '';
  const isFar = Math.abs(now.getTime() - at.getTime()) > FAR;
  const hasDay = !['clock', 'seconds', 'full'].includes(form);
  const shown = isFar && form === 'moment' ? 'day' : form;
  const text = formatOf(shown, isFar && hasDay).format(at);
  // Some systems put a narrow space before AM and PM, which fonts and searches don't know.
  return text.replaceAll('\u202f', ' ').replace(' at ', ', ');
}

const MINUTE = 60_000;
const HOUR = 60 * MINUTE;
const DAY = 24 * HOUR;

/** How long ago something was: "5 min ago", and the day once a week has passed. */
export function timeAgo(time: string | null | undefined, now: number): string {
  const at = Date.parse(time ?? '');
  if (Number.isNaN(at)) return '';
  const ago = now - at;
  if (ago < MINUTE) return 'just now';
  if (ago < HOUR) return `${Math.floor(ago / MINUTE)} min ago`;
  if (ago < DAY) return `${Math.floor(ago / HOUR)} h ago`;
  if (ago < 2 * DAY) return 'yesterday';
  if (ago < 7 * DAY) return `${Math.floor(ago / DAY)} days ago`;
  return momentText(at, 'day', new Date(now));
}

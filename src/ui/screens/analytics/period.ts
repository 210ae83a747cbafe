import { localIsoDate, parseLocalDate } from '../../kit/date/calendar';

export type RangeKey = 'today' | 'week' | 'last-week' | 'month' | 'custom';

export const ranges: readonly { readonly key: RangeKey; readonly label: string }[] = [
  { key: 'today', label: 'Today' },
  { key: 'week', label: 'This Week' },
  { key: 'last-week', label: 'Last Week' },
  { key: 'month', label: 'This Month' },
  { key: 'custom', label: 'Custom' },
];

/** Two moments by the user's own clock. Both belong to the period. */
export interface Period {
  readonly from: Date;
  readonly to: Date;
}

/** The named period around now. Weeks begin on Sunday. */
export function periodOf(key: Exclude<RangeKey, 'custom'>, now: Date): Period {
  const [year, month, day] = [now.getFullYear(), now.getMonth(), now.getDate()];
  const sunday = day - now.getDay();
  const days = {
    today: [day, day],
    week: [sunday, sunday + 6],
    'last-week': [sunday - 7, sunday - 1],
    month: [1, new Date(year, month + 1, 0).getDate()],
  } as const;
  const [first, last] = days[key];
  return { from: new Date(year, month, first), to: endOfDay(new Date(year, month, last)) };
}

/** From the start of one day to the end of the other; nothing while one of them is missing. */
export function customPeriod(fromDay: string, toDay: string): Period | undefined {
  const [from, to] = [parseLocalDate(fromDay), parseLocalDate(toDay)];
  return from && to && { from, to: endOfDay(to) };
}

/** The days of a period by the calendar: some have 23 hours, others 25. */
export function daysOf({ from, to }: Period, most: number): Date[] {
  const days: Date[] = [];
  const last = localIsoDate(to);
  for (let day = startOfDay(from); localIsoDate(day) <= last && days.length < most;) {
    days.push(day);
    day = new Date(day.getFullYear(), day.getMonth(), day.getDate() + 1);
  }
  return days;
}

function startOfDay(date: Date): Date {
  return new Date(date.getFullYear(), date.getMonth(), date.getDate());
}

function endOfDay(date: Date): Date {
  return new Date(date.getFullYear(), date.getMonth(), date.getDate(), 23, 59, 59, 999);
}

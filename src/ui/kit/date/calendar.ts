/** A calendar month of the user's own time. January is 0. */
export interface Month {
  readonly year: number;
  readonly month: number;
}

export interface CalendarDay {
  /** "YYYY-MM-DD" */
  readonly iso: string;
  readonly day: number;
  readonly isInMonth: boolean;
}

const SIX_WEEKS = 42;

/** "YYYY-MM-DD" of the day that the user's clock shows. */
export function localIsoDate(date: Date): string {
  const year = String(date.getFullYear()).padStart(4, '0');
  const month = String(date.getMonth() + 1).padStart(2, '0');
  const day = String(date.getDate()).padStart(2, '0');
  return `${year}-${month}-${day}`;
}

/** Midnight of the day in the user's own time; nothing for a text that names no day. */
export function parseLocalDate(iso: string): Date | undefined {
  const [year, month, day] = iso.split('-').map(Number);
  if (year === undefined || month === undefined || day === undefined) return undefined;
  const date = new Date(year, month - 1, day);
  return localIsoDate(date) === iso ? date : undefined;
}

export function monthOf(date: Date): Month {
  return { year: date.getFullYear(), month: date.getMonth() };
}

export function shiftedMonth({ year, month }: Month, step: number): Month {
  return monthOf(new Date(year, month + step, 1));
}

/** Six whole weeks from the Sunday on or before the first of the month. */
export function calendarDays({ year, month }: Month): CalendarDay[] {
  const weekday = new Date(year, month, 1).getDay();
  return Array.from({ length: SIX_WEEKS }, (_, position) => {
    // By days of the calendar, never by hours: some days are longer than others.
    const date = new Date(year, month, 1 - weekday + position);
    return {
      iso: localIsoDate(date),
      day: date.getDate(),
      isInMonth: date.getMonth() === month,
    };
  });
}

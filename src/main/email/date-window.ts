import type { EmailTrigger } from '#shared/records/email-trigger';

type Days = Pick<EmailTrigger, 'dateFrom' | 'dateTo'>;

const DAY = /^\d{4}-\d{2}-\d{2}$/;

/** The days on which messages start tasks, from today on unless another is given. */
export function normalizeDateRange(
  range: { readonly [Field in keyof Days]?: string | null | undefined },
  now = new Date(),
): Days & { readonly dateFrom: string } {
  const dateFrom = dayIn(range.dateFrom) ?? dayOf(now);
  const dateTo = dayIn(range.dateTo);
  if (dateTo && dateTo < dateFrom) {
    throw new Error('Email trigger end date must be on or after the start date.');
  }
  return { dateFrom, dateTo };
}

function dayIn(text: string | null | undefined): string | null {
  const day = text?.trim() ?? '';
  return DAY.test(day) && !Number.isNaN(Date.parse(day)) ? day : null;
}

/** Whether a message arrived on one of the days, as this computer counts them. */
export function isInWindow(arrived: Date, { dateFrom, dateTo }: Days): boolean {
  const day = dayOf(arrived);
  return (!dateFrom || day >= dateFrom) && (!dateTo || day <= dateTo);
}

/**
 * What to ask the server for. It counts days in a zone of its own, so that a message of the first
 * day may bear the date of the day before.
 */
export function searchDates({ dateFrom, dateTo }: Days): { since?: string; before?: string } {
  return {
    ...(dateFrom && { since: daysLater(dateFrom, -1) }),
    // Messages of the day itself are no longer found.
    ...(dateTo && { before: daysLater(dateTo, 2) }),
  };
}

/** The day on this computer's calendar. */
function dayOf(time: Date): string {
  const parts = [time.getFullYear(), time.getMonth() + 1, time.getDate()];
  return parts.map((part) => String(part).padStart(2, '0')).join('-');
}

function daysLater(day: string, days: number): string {
  const date = new Date(day);
  date.setUTCDate(date.getUTCDate() + days);
  return date.toISOString().slice(0, 10);
}

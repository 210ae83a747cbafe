const moment = new Intl.DateTimeFormat(undefined, { dateStyle: 'medium', timeStyle: 'short' });

/** The time of an ISO text, for people. A text that is none stays as it is. */
export function formatDate(text: string): string {
  const time = new Date(text);
  return Number.isNaN(time.getTime()) ? text : moment.format(time);
}

const day = new Intl.DateTimeFormat('en-US', { dateStyle: 'medium' });
const moment = new Intl.DateTimeFormat(undefined, { dateStyle: 'medium', timeStyle: 'short' });

/** "Mar 5, 2027". Nothing for a text that is no time. */
export function formatDay(text: string | null): string {
  const time = Date.parse(text ?? '');
  return Number.isNaN(time) ? '' : day.format(time);
}

/** With the time of the day. A text that is no time stays as it is. */
export function formatDate(text: string): string {
  const time = Date.parse(text);
  return Number.isNaN(time) ? text : moment.format(time);
}

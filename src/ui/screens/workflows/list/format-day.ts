const day = new Intl.DateTimeFormat('en-US', { dateStyle: 'medium' });

/** "Mar 5, 2027". Nothing for a text that is no time. */
export function formatDay(text: string | null): string {
  const time = Date.parse(text ?? '');
  return Number.isNaN(time) ? '' : day.format(time);
}

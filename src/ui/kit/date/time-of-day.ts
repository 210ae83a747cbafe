/** "17:05" as "05:05 PM". A text that is no time stays as it is. */
export function to12h(time: string): string {
  const [hours = '', minutes] = time.split(':');
  const hour = Number.parseInt(hours, 10);
  if (minutes === undefined || Number.isNaN(hour)) return time;
  return `${twoDigits(hour % 12 || 12)}:${minutes.slice(0, 2)} ${hour >= 12 ? 'PM' : 'AM'}`;
}

export const twoDigits = (value: number | string): string => String(value).padStart(2, '0');

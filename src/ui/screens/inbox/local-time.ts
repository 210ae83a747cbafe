/** An ISO 8601 time by the user's own clock, as `qx-moment-field` has it; empty without one. */
export function toLocalTime(iso: string | null): string {
  const time = new Date(iso ?? '');
  if (Number.isNaN(time.getTime())) return '';
  const local = new Date(time.getTime() - time.getTimezoneOffset() * 60_000);
  return local.toISOString().slice(0, 16);
}

/** Such a local time as an ISO 8601 time in UTC. */
export function fromLocalTime(value: string): string {
  const time = new Date(value);
  if (Number.isNaN(time.getTime())) throw new Error('Enter a date and a time.');
  return time.toISOString();
}

import { Cron } from 'croner';

/** Five fields, or six with the seconds in front. */
const MODE = { mode: '5-or-6-parts' } as const;

export function isCronExpression(expression: string): boolean {
  // With a colon it would be read as a date.
  return !expression.includes(':') && Cron.validate(expression, MODE).valid;
}

/** Calls `run` at every time that the expression names in the time zone, until it is stopped. */
export function runAtTimes(
  expression: string,
  timezone: string,
  run: () => void,
  onError: (error: unknown) => void,
): { stop(): void } {
  return new Cron(expression, { ...MODE, timezone, catch: onError }, run);
}

/** The first of its times after `from`; nothing when there is none, or when the texts name no times. */
export function nextTime(
  expression: string,
  timezone: string,
  from = new Date(),
): Date | undefined {
  if (!isCronExpression(expression)) return undefined;
  try {
    return new Cron(expression, { ...MODE, timezone, paused: true }).nextRun(from) ?? undefined;
  } catch {
    return undefined;
  }
}

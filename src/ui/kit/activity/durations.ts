import { twoDigits } from '../date/time-of-day';

const wholeSeconds = (ms: number): number => Math.max(0, Math.round(ms / 1000));

/** Goes on while it is read, so its parts keep their places: 42s, 7m 05s, 2h 03m. */
export function runningDuration(ms: number): string {
  const seconds = wholeSeconds(ms);
  const minutes = Math.floor(seconds / 60);
  if (minutes === 0) return `${seconds}s`;
  if (minutes < 60) return `${minutes}m ${twoDigits(seconds % 60)}s`;
  return `${Math.floor(minutes / 60)}h ${twoDigits(minutes % 60)}m`;
}

/** Of one step: 999ms, 59s, 1m, 1m 1s, 60m. */
export function stepDuration(ms: number): string {
  if (ms < 1000) return `${ms}ms`;
  const seconds = wholeSeconds(ms);
  if (seconds < 60) return `${seconds}s`;
  const rest = seconds % 60;
  return `${Math.floor(seconds / 60)}m${rest === 0 ? '' : ` ${rest}s`}`;
}

/** Of a whole run: 45s, 2m 5s, 1h 0m. */
export function runDuration(ms: number): string {
  const seconds = wholeSeconds(ms);
  const minutes = Math.floor(seconds / 60);
  if (minutes === 0) return `${seconds}s`;
  if (minutes < 60) return `${minutes}m ${seconds % 60}s`;
  return `${Math.floor(minutes / 60)}h ${minutes % 60}m`;
}

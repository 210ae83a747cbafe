import type { LogEntry } from '#shared/log-entry';

/** The entry on a line of a log, or nothing when the line holds none. */
export function parseEntry(line: string): LogEntry | undefined {
  let value: unknown;
  try {
    value = JSON.parse(line);
  } catch {
    return undefined;
  }
  return isEntry(value) ? value : undefined;
}

function isEntry(value: unknown): value is LogEntry {
  const { timestamp, level, message } = Object(value);
  return isFilled(timestamp) && isFilled(level) && typeof message === 'string';
}

const isFilled = (value: unknown): boolean => typeof value === 'string' && value !== '';

/** The levels of the log with their rank: a filter shows its own level and every lower rank. */
export const LOG_LEVELS = { error: 0, warn: 1, info: 2, debug: 3, trace: 4 } as const;
export type LogLevel = keyof typeof LOG_LEVELS;

export interface LogEntry {
  /** ISO 8601, UTC, with milliseconds. */
  readonly timestamp: string;
  readonly level: LogLevel;
  readonly message: string;
  /** The part of the application that logged it. */
  readonly component?: string;
  readonly meta?: Readonly<Record<string, unknown>>;
}

import type { LogEntry } from '#shared/log-entry';

/** Which entries of the log are wanted. Every condition that is set must hold. */
export interface LogQuery {
  /** This level and the more severe ones. */
  readonly level?: string;
  /** Stands in the message or the component, in any letter case. */
  readonly search?: string;
  /** The whole name of a component, in any letter case. */
  readonly component?: string;
  /** Timestamps; both ends belong to the range. */
  readonly from?: string;
  readonly to?: string;
  /** At most so many entries: the newest. */
  readonly limit?: number;
}

/** The beginning of an exported log. */
export interface LogExportContents {
  readonly entries: readonly LogEntry[];
  /** How many lines the whole file holds. */
  readonly total: number;
  readonly bytes: number;
}

/** Two entries with the same identity are one entry that was met twice. */
export function logEntryIdentity({ timestamp, level, component = '', message }: LogEntry): string {
  return [timestamp, level, component, message].join('\0');
}

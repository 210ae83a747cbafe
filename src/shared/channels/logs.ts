import { carries, commandGroup, eventGroup, notYet } from '#shared/commands/declare';
import type { LogEntry } from '#shared/log-entry';

export const events = eventGroup({
  /** New log entries, sent in batches. */
  logAppended: carries<readonly LogEntry[]>(),
});

/** Reading, searching and exporting logs and support bundles. */
export const commands = commandGroup('logs', {
  get: {},
  search: {},
  export: {},
  openExport: {},
  readExport: {},
  exportSupportBundle: { callsPerMinute: 6 },
});

export const contracts = () => ({
  get: notYet('Reading logs'),
  search: notYet('Reading logs'),
  export: notYet('Reading logs'),
  openExport: notYet('Reading logs'),
  readExport: notYet('Reading logs'),
  exportSupportBundle: notYet('Reading logs'),
});

import { answers, carries, commandGroup, eventGroup, takes } from '#shared/commands/declare';
import { z } from '#shared/commands/schema-language';
import type { LogEntry } from '#shared/log-entry';
import type { LogExportContents } from '#shared/logs/log-query';
import type { ExportedFile } from '#shared/records/exported-file';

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

/** Longer than any path that a system takes. */
const pathSchema = () => z.string().min(1).max(4096);

export const contracts = () => ({
  /** Newest first. */
  get: takes(() => z.object({ limit: z.number().optional() })).answers<readonly LogEntry[]>(),
  search: takes(() =>
    z.object({
      level: z.string().optional(),
      search: z.string().optional(),
      component: z.string().optional(),
      from: z.string().optional(),
      to: z.string().optional(),
      limit: z.number().optional(),
    }),
  ).answers<readonly LogEntry[]>(),
  export: takes(() =>
    z.object({
      search: z.string().optional(),
      level: z.string().optional(),
      component: z.string().optional(),
    }),
  ).answers<ExportedFile>(),
  openExport: takes(() =>
    z.strictObject({ path: pathSchema(), mode: z.enum(['open', 'reveal']) }),
  ).answers<{ readonly ok: true }>(),
  readExport: takes(() =>
    z.strictObject({ path: pathSchema(), limit: z.int().min(1).max(2000).optional() }),
  ).answers<LogExportContents>(),
  /** Writes a report about Orvane and its recent errors, without anything private. */
  exportSupportBundle: answers<ExportedFile>(),
});

import { createReadStream } from 'node:fs';
import { createInterface } from 'node:readline';

import type { LogEntry } from '#shared/log-entry';
import type { LogExportContents } from '#shared/logs/log-query';
import type { ExportedFile } from '#shared/records/exported-file';
import { sanitizeSnapshotObject } from '#shared/redaction/sensitive-fields';

import { sizeOf, writeExportedFile } from './exported-file';
import { parseEntry } from './parse-entry';

/**
 * Writes entries to a new file, one JSON object per line, without the credentials in them: the file
 * is made to be given to others.
 */
export function writeExport(
  directory: string,
  entries: readonly LogEntry[],
): Promise<ExportedFile> {
  const lines = entries.map((entry) => JSON.stringify(sanitizeSnapshotObject(entry)));
  return writeExportedFile(directory, `logs-${Date.now()}.jsonl`, lines.join('\n'), entries.length);
}

/** Reads the first lines of an export back. */
export async function readExport(path: string, limit: number): Promise<LogExportContents> {
  const entries: LogEntry[] = [];
  let total = 0;
  for await (const line of createInterface({ input: createReadStream(path) })) {
    if (!line.trim()) continue;
    total++;
    const entry = total <= limit ? parseEntry(line) : undefined;
    if (entry) entries.push(entry);
  }
  return { entries, total, bytes: await sizeOf(path) };
}

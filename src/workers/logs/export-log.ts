import { createReadStream } from 'node:fs';
import { mkdir, open, rename, rm, stat } from 'node:fs/promises';
import { join } from 'node:path';
import { createInterface } from 'node:readline';

import type { LogEntry } from '#shared/log-entry';
import type { LogExportContents } from '#shared/logs/log-query';
import type { ExportedFile } from '#shared/records/exported-file';
import { sanitizeSnapshotObject } from '#shared/redaction/sensitive-fields';

import { parseEntry } from './parse-entry';

/**
 * Writes entries to a new file, one JSON object per line, without the credentials in them: the file
 * is made to be given to others. It has its name only once it is whole.
 */
export async function writeExport(
  directory: string,
  entries: readonly LogEntry[],
): Promise<ExportedFile> {
  await mkdir(directory, { recursive: true });
  const fileName = `logs-${Date.now()}.jsonl`;
  const path = join(directory, fileName);
  const draft = `${path}.tmp`;
  try {
    const file = await open(draft, 'w', 0o600);
    try {
      const lines = entries.map((entry) => JSON.stringify(sanitizeSnapshotObject(entry)));
      await file.writeFile(lines.join('\n'));
      await file.sync();
    } finally {
      await file.close();
    }
    await rename(draft, path);
  } catch (error) {
    await rm(draft, { force: true });
    throw error;
  }
  return { path, fileName, directory, bytes: await sizeOf(path), entries: entries.length };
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

const sizeOf = (path: string): Promise<number> =>
  stat(path).then(
    ({ size }) => size,
    () => 0,
  );

/*
 * Writes workflows and settings to a JSON file that can be carried elsewhere, and takes such a
 * file in again. An export gathers the parts that the target asks for, replaces the file as a
 * whole and records an audit event. An import reads and checks the file before it changes
 * anything, then takes in workflows first and settings second. Failures of single workflows come
 * back in the result, while a file that cannot be read as an archive throws.
 */
import { mkdir, readFile, stat } from 'node:fs/promises';
import { join } from 'node:path';
import { setImmediate as nextTurn } from 'node:timers/promises';

import { replaceFile } from '#node/files/replace-file';
import { messageOf } from '#shared/errors';
import type {
  BackupExportResult,
  BackupImportResult,
  BackupTarget,
  ImportStrategy,
} from '#shared/records/backup';
import { isRecord, type JsonRecord } from '#shared/workflow/json-value';

import { recordAudit } from '../audit/audit';
import { createLogger } from '../core/logger';
import { profileService } from '../core/profiles';
import { sealLogins } from '../database/repos/repository-address';
import { workflowRepo } from '../database/repos/workflow-repo';
import { importWorkflows } from './import-workflows';
import { importSettings, travellingSettings } from './travelling-settings';

/** More than Node can hold as one text. */
const MOST_BYTES = 500 * 1024 * 1024;

const log = createLogger('backup');

/** A file that people take to another machine or profile. */
interface BackupArchive {
  readonly manifestVersion: '1.0';
  readonly exportedAt: string;
  readonly target: BackupTarget;
  /**
   * Left out when the target is `settings`, as `settings` is when the target is `workflows`. An
   * import accepts either one alone.
   */
  readonly workflows?: readonly {
    readonly id: string;
    readonly name: string;
    readonly version: string;
    readonly enabled: boolean;
    readonly jsonContent: string;
  }[];
  readonly settings?: Readonly<Record<string, string>>;
}

/** Writes an archive into the folder, or among the backups. */
export async function exportSelected(
  target: BackupTarget,
  destinationDir: string = profileService.backupsDir(),
): Promise<BackupExportResult> {
  const exportedAt = new Date().toISOString();
  // Spreading `false` adds no key, so a part that was not asked for is absent from the file rather
  // than empty.
  const archive: BackupArchive = {
    manifestVersion: '1.0',
    exportedAt,
    target,
    ...(target !== 'settings' && { workflows: exportedWorkflows() }),
    ...(target !== 'workflows' && { settings: travellingSettings() }),
  };
  // Workflows and settings are counted together: 3 workflows and 5 settings make 8. A part that is
  // absent counts as 0.
  const exportedCount =
    (archive.workflows?.length ?? 0) + Object.keys(archive.settings ?? {}).length;
  // Windows allows no colons in file names, so `10:20:30.456Z` becomes `10-20-30-456Z`. The
  // milliseconds keep exports made shortly after each other apart.
  const fileName = `orvane-export-${target}-${exportedAt.replace(/[:.]/g, '-')}.json`;
  const path = join(destinationDir, fileName);
  await mkdir(destinationDir, { recursive: true });
  // Mode 0o600 lets only the owner of the file read and write it.
  await replaceFile(path, JSON.stringify(archive, null, 2), { mode: 0o600 });
  recordAudit({
    action: 'Backup Exported',
    newValue: { target, filePath: path, count: exportedCount },
  });
  return {
    path,
    summary: `Exported ${exportedCount} ${target} items to ${fileName}`,
    exportedCount,
  };
}

/** Logins in addresses leave sealed: only this machine can read them again. */
const exportedWorkflows = (): BackupArchive['workflows'] =>
  workflowRepo.list().flatMap(({ id, name, version, enabled }) => {
    // The content is fetched one workflow at a time. One that is listed but can no longer be
    // fetched is left out instead of failing the export.
    const stored = workflowRepo.get(id);
    return stored
      ? [{ id, name, version, enabled, jsonContent: sealLogins(stored.jsonContent) }]
      : [];
  });

/** Takes in what an archive holds. An entry that fails does not keep the others out. */
export async function importArchive(
  filePath: string,
  strategy: ImportStrategy = 'merge',
): Promise<BackupImportResult> {
  const archive = await readArchive(filePath);
  // `readArchive` checks only that one of the keys is there, so the shape is checked here. A
  // `workflows` that is no list counts as empty and does not keep the settings out.
  const workflows = Array.isArray(archive.workflows) ? archive.workflows : [];
  const { imported, conflicts, errors } = await importWorkflows(workflows, strategy);
  const settings = isRecord(archive.settings)
    ? await importSettings(archive.settings, strategy)
    : 0;
  const importedCount = imported + settings;
  // Recorded even when some entries failed. The audit event holds only the number of conflicts;
  // the log line below has the conflicts themselves.
  recordAudit({
    action: 'Backup Imported',
    newValue: { filePath, importedCount, conflicts: conflicts.length },
  });
  log.info('Backup archive imported', { filePath, importedCount, conflicts });
  // `success` turns false with a single error, even if much was taken in: 4 workflows, 2 settings
  // and one error give false with an `importedCount` of 6.
  return { success: errors.length === 0, importedCount, conflicts, errors };
}

async function readArchive(filePath: string): Promise<JsonRecord> {
  // Whatever makes `stat` fail is told as a file that was not found, and so is a folder.
  const file = await stat(filePath).catch(() => undefined);
  if (!file?.isFile()) throw new Error(`Import file not found: ${filePath}`);
  let archive: unknown;
  try {
    // Checked before reading, because the whole file is then held as one string. Thrown inside the
    // `try`, it gets the same "Failed to parse" opening as broken JSON.
    if (file.size > MOST_BYTES) throw new Error('It is larger than 500 MB.');
    // Some editors begin a file with a mark that is no JSON.
    archive = JSON.parse((await readFile(filePath, 'utf8')).replace(/^\uFEFF/, ''));
  } catch (cause) {
    throw new Error(`Failed to parse backup archive: ${messageOf(cause)}`, { cause });
  }
  if (!isRecord(archive) || !('workflows' in archive || 'settings' in archive)) {
    throw new Error('Invalid backup archive structure.');
  }
  // Parsing a large file blocks the event loop, so events that are waiting get a turn before the
  // import goes on.
  await nextTurn();
  return archive;
}

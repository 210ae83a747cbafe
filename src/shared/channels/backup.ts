import { MINUTE, commandGroup, eventGroup, notYet } from '#shared/commands/declare';
import type {
  BackupExportResult,
  BackupImportResult,
  BackupManifest,
} from '#shared/records/backup';

export const events = eventGroup({});

/** Backups and exported archives. */
export const commands = commandGroup('backup', {
  create: { timeLimit: 2 * MINUTE },
  restore: { timeLimit: 2 * MINUTE },
  list: {},
  exportSelected: {},
  selectArchive: { timeLimit: 30 * MINUTE },
  importArchive: {},
});

export const contracts = () => ({
  create: notYet<BackupManifest>('Backing up'),
  restore: notYet<{ readonly ok: true }>('Backing up'),
  list: notYet<readonly BackupManifest[]>('Backing up'),
  exportSelected: notYet<BackupExportResult>('Backing up'),
  selectArchive: notYet<{ readonly filePath: string | null }>('Backing up'),
  importArchive: notYet<BackupImportResult>('Backing up'),
});

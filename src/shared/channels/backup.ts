/*
 * Declares the commands that make, list and restore backups, and those that write and read
 * archives. An import takes two calls: `selectArchive` answers a path, which the caller then hands
 * to `importArchive`. Both get 30 minutes, against 2 for creating or restoring a backup.
 */
import { MINUTE, answers, commandGroup, eventGroup, takes } from '#shared/commands/declare';
import { z } from '#shared/commands/schema-language';
import {
  BACKUP_TARGETS,
  type BackupExportResult,
  type BackupImportResult,
  type BackupManifest,
  IMPORT_STRATEGIES,
  RESTORE_TYPES,
} from '#shared/records/backup';

export const events = eventGroup({});

/** Backups and exported archives. */
export const commands = commandGroup('backup', {
  create: { timeLimit: 2 * MINUTE },
  restore: { timeLimit: 2 * MINUTE },
  list: {},
  exportSelected: {},
  selectArchive: { timeLimit: 30 * MINUTE },
  importArchive: { timeLimit: 30 * MINUTE },
});

/**
 * `importArchive` takes no null path, so a caller has to stop after a cancelled selection.
 */
export const contracts = () => ({
  create: answers<BackupManifest>(),
  /** What the database holds comes back with the next start. */
  restore: takes(() => z.object({ backupId: z.string(), type: z.enum(RESTORE_TYPES) })).answers<{
    /**
     * The type has no false value, so a failure cannot be read from this field.
     */
    readonly ok: true;
  }>(),
  /** Newest first. */
  list: answers<readonly BackupManifest[]>(),
  exportSelected: takes(() =>
    z.object({ target: z.enum(BACKUP_TARGETS), destinationDir: z.string().optional() }),
  ).answers<BackupExportResult>(),
  /** Null when the user cancelled. */
  selectArchive: answers<{ readonly filePath: string | null }>(),
  importArchive: takes(() =>
    z.object({ filePath: z.string(), strategy: z.enum(IMPORT_STRATEGIES).optional() }),
  ).answers<BackupImportResult>(),
});

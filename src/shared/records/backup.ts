/** What a backup or an exported archive can hold. */
export const BACKUP_TARGETS = ['full', 'workflows', 'settings'] as const;
export type BackupTarget = (typeof BACKUP_TARGETS)[number];

/** What can be taken from a backup. */
export const RESTORE_TYPES = [...BACKUP_TARGETS, 'database'] as const;
export type RestoreType = (typeof RESTORE_TYPES)[number];

/** What an import does with records that are there already. */
export const IMPORT_STRATEGIES = ['merge', 'replace', 'copy'] as const;
export type ImportStrategy = (typeof IMPORT_STRATEGIES)[number];

/** The last file that is written into a backup's folder: one without it is not whole. */
export interface BackupManifest {
  readonly manifestVersion: '1.0';
  /** The name of the folder. */
  readonly id: string;
  readonly createdAt: string;
  readonly contents: readonly ('database' | 'workflows' | 'settings' | 'logs')[];
  readonly sizeBytes: number;
  readonly path: string;
}

export interface BackupExportResult {
  readonly path: string;
  readonly summary: string;
  readonly exportedCount: number;
}

export interface BackupImportResult {
  /** Whether no entry failed. */
  readonly success: boolean;
  readonly importedCount: number;
  /** Names of archived workflows that were there already. */
  readonly conflicts: readonly string[];
  /** One sentence for each entry that failed. */
  readonly errors: readonly string[];
}

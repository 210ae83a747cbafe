/*
 * Holds the wording and the needed backup part for each kind of restore on offer, and works out
 * which kinds a given backup allows. The table is the one source: the type of a choice and the
 * list of keys both come from it, so a new entry reaches both by itself.
 */
import type { BackupManifest, RestoreType } from '#shared/records/backup';

interface Restore {
  /** A backup without this part cannot be restored so. */
  readonly part: BackupManifest['contents'][number];
  /** In the menu of a backup. */
  readonly label: string;
  readonly title: string;
  readonly message: string;
  readonly confirmText: string;
  readonly done: string;
}

/** What can be taken from a restore point, and what people should know before. */
export const RESTORES = {
  full: {
    part: 'database',
    label: 'Restore everything…',
    title: 'Restore this backup?',
    message:
      'The database will be replaced the next time Orvane starts. Current data created after this backup will no longer be available.',
    confirmText: 'Restore and restart later',
    done: 'Restore staged. Restart Orvane to apply the database restore.',
  },
  workflows: {
    part: 'workflows',
    label: 'Restore only the workflows…',
    title: 'Restore the workflows of this backup?',
    message:
      'Workflows that were changed or deleted since then are again as they were. What they replace stays in their history, and newer workflows stay too.',
    confirmText: 'Restore workflows',
    done: 'The workflows are as they were in this backup.',
  },
  settings: {
    part: 'settings',
    label: 'Restore only the settings…',
    title: 'Restore the settings of this backup?',
    message:
      'The settings of today are replaced at once. Passwords, keys and your work stay as they are.',
    confirmText: 'Restore settings',
    done: 'The settings are as they were in this backup.',
  },
} as const satisfies Readonly<Partial<Record<RestoreType, Restore>>>;

/**
 * Comes from the table and not from RestoreType, because the table is checked against a Partial
 * and may leave some restore types out.
 */
export type RestoreChoice = keyof typeof RESTORES;

/**
 * Object.keys is typed as string[], hence the cast. The order is that of the table: full,
 * workflows, settings.
 */
const RESTORE_CHOICES = Object.keys(RESTORES) as RestoreChoice[];

/**
 * Contents of 'database' and 'settings' give full and settings; a backup with none of the named
 * parts gives an empty list.
 */
export const restoresOf = ({ contents }: BackupManifest): RestoreChoice[] =>
  RESTORE_CHOICES.filter((choice) => contents.includes(RESTORES[choice].part));

import type { ConfirmService } from '../../kit/confirm/confirm';
import type { RecordEditing } from './record-editing';

interface StoredRecord {
  readonly name: string;
  readonly updatedAt: string;
}

export interface EditsToStore<T> {
  /** The moment at which what is stored was taken from the editor. */
  readonly moment: number;
  /** The record as it was stored when the screen last heard of it. */
  readonly known: T | undefined;
  /** What is stored now. Null for a record that is new, or was deleted elsewhere. */
  readonly read: () => Promise<T | null>;
  /** Stores the edits, and answers the record as it is stored then. */
  readonly write: (current: T | null) => Promise<T>;
  /** Where others find what this replaces: "they stay in the version history". */
  readonly replacedStay?: string;
}

/**
 * Stores what an editor holds, and loses nothing: what is typed meanwhile stays unsaved in the editor,
 * and what an agent or another window stored since is replaced only if the user says so. Otherwise it
 * answers nothing.
 */
export async function storeEdits<T extends StoredRecord>(
  editing: Pick<RecordEditing<T>, 'visit' | 'noteStored'>,
  confirmations: ConfirmService,
  { moment, known, read, write, replacedStay }: EditsToStore<T>,
): Promise<T | undefined> {
  const { visit } = editing;
  const current = await read();
  const isNewer = current && known && current.updatedAt !== known.updatedAt;
  if (isNewer && !(await mayReplace(confirmations, current.name, replacedStay))) return undefined;
  const stored = await write(current);
  if (visit === editing.visit) editing.noteStored(stored, moment);
  return stored;
}

/** Asks whether what another window stored may go. `replacedStay` as in `EditsToStore`. */
export const mayReplace = (
  confirmations: ConfirmService,
  name: string,
  replacedStay?: string,
): Promise<boolean> =>
  confirmations.confirm({
    title: 'Replace newer changes?',
    message: `“${name}” was changed elsewhere while it was open here. Saving replaces those changes${replacedStay ? `; ${replacedStay}` : ''}.`,
    confirmText: 'Save anyway',
    danger: true,
    icon: 'alert',
  });

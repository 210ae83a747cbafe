import { plainText, recordOf } from '#shared/workflow/json-value';

import { readStored, writeStored } from './stored-value';

/** By the snapshot that the files went back to: the one of what they were until then. */
export type UndoneChanges = ReadonlyMap<string, string>;

const keyOf = (taskId: string): string => `orvane:workspace:undone:${taskId}`;

/** What the user undid in the workspace of a task, and has not brought back. */
export function readUndone(taskId: string): UndoneChanges {
  const stored = Object.entries(recordOf(readStored(keyOf(taskId))));
  return new Map(stored.map(([commit, before]) => [commit, plainText(before)]));
}

/** Notes that the files went back to a snapshot, or from there to what was undone. */
export function keepUndone(taskId: string, commit: string, before = ''): UndoneChanges {
  const known = readUndone(taskId);
  const undone = new Map([...known].filter(([, changes]) => changes !== commit));
  if (undone.size === known.size) undone.set(commit, before);
  writeStored(keyOf(taskId), Object.fromEntries(undone));
  return undone;
}

/** Asked before the way back from an undo: days of work may lie between. */
export const BRING_BACK = {
  title: 'Bring the changes back?',
  message:
    'All files go back to how they were before you undid the changes. What was edited since then is lost.',
  confirmText: 'Bring changes back',
  icon: 'retry',
} as const;

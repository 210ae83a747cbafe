/*
 * Keeps the file changes of tasks: each recording adds a row, and reading reduces the rows of a
 * task to one for each file.
 */
import type { FileChangeRecord } from '#shared/records/task';

import { Id } from '../../core/ids';
import { getDb } from '../client';
import { fileChanges } from '../schema/tasks';

export const fileChangeRepo = {
  record(taskId: string, { file, beforeHash, afterHash, timestamp }: FileChangeRecord): void {
    const id = Id.fileChange();
    getDb().insert(fileChanges, { id, taskId, file, beforeHash, afterHash, timestamp });
  },

  /** The latest change of each file, the latest of all first. */
  listByTask(taskId: string): FileChangeRecord[] {
    const latest = new Map<string, FileChangeRecord>();
    const rows = getDb().list(fileChanges, {
      where: { taskId },
      order: ['timestamp desc', 'rowid desc'],
    });
    for (const { file, beforeHash, afterHash, timestamp } of rows) {
      // Rows come newest first, so the first seen wins. Its beforeHash is from before that change,
      // not from before the task.
      if (!latest.has(file)) latest.set(file, { file, beforeHash, afterHash, timestamp });
    }
    return [...latest.values()];
  },
};

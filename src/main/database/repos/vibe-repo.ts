import type { VibeMessage } from '#shared/records/chat-coding';

import { Id } from '../../core/ids';
import { getDb, now } from '../client';
import { taskVibeMessages } from '../schema/chat-coding';

export const vibeRepo = {
  /** Oldest first. */
  list: (taskId: string): VibeMessage[] =>
    getDb().list(taskVibeMessages, { where: { taskId }, order: ['createdAt asc', 'rowid asc'] }),

  add: (taskId: string, role: VibeMessage['role'], content: string): VibeMessage =>
    getDb().insert(taskVibeMessages, {
      id: Id.vibeMessage(),
      taskId,
      role,
      content,
      createdAt: now(),
    }),

  change: (id: string, content: string): void =>
    void getDb().update(taskVibeMessages, { id }, { content }),

  remove: (id: string): void => void getDb().delete(taskVibeMessages, { id }),

  clear: (taskId: string): void => void getDb().delete(taskVibeMessages, { taskId }),
};

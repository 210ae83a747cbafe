import type { VibeMemory } from '#shared/records/chat-coding';
import { startOf } from '#shared/text/start-of';

import { Id } from '../../core/ids';
import { getDb, getRawDb, now } from '../client';
import { vibeMemories } from '../schema/chat-coding';

export type VibeMemoryInput = Pick<VibeMemory, 'projectKey' | 'title' | 'content'> &
  Partial<Pick<VibeMemory, 'id' | 'taskId' | 'kind' | 'source' | 'pinned'>>;

const TITLE_LENGTH = 160;
const CONTENT_LENGTH = 6000;

export const vibeMemoryRepo = {
  /** Pinned notes first, then the latest. */
  list: (projectKey: string, { limit = 80 } = {}): VibeMemory[] =>
    getDb().list(vibeMemories, {
      where: { projectKey },
      order: ['pinned desc', 'updatedAt desc', 'rowid desc'],
      limit,
    }),

  /** Latest first. */
  listByTask: (taskId: string): VibeMemory[] =>
    getDb().list(vibeMemories, { where: { taskId }, order: ['updatedAt desc', 'rowid desc'] }),

  /** Stores a note. A stored one keeps its kind, source and pin unless the input names them. */
  upsert({ id = Id.vibeMemory(), taskId = null, ...input }: VibeMemoryInput): VibeMemory {
    const content = startOf(input.content.trim(), CONTENT_LENGTH);
    if (!content) throw new Error('Memory content is required.');
    const title = startOf(input.title.trim(), TITLE_LENGTH) || 'Vibe memory';
    const time = now();
    return getDb().upsert(
      vibeMemories,
      { ...input, id, taskId, title, content, createdAt: time, updatedAt: time },
      ['createdAt'],
    );
  },

  getById: (id: string): VibeMemory | null => getDb().one(vibeMemories, { id }),

  remove: (id: string): void => void getDb().delete(vibeMemories, { id }),

  /** Keeps the pinned notes of a project and that many of its latest others. */
  prune(projectKey: string, keep = 60): void {
    getRawDb()
      .prepare(
        `DELETE FROM vibe_memories WHERE project_key = :projectKey AND NOT pinned AND id NOT IN (
           SELECT id FROM vibe_memories WHERE project_key = :projectKey AND NOT pinned
           ORDER BY updated_at DESC, rowid DESC LIMIT :keep)`,
      )
      .run({ projectKey, keep });
  },
};

import type { MemoryKind, VibeMemory, VibeMessage } from '#shared/records/chat-coding';

import { flag, storedTable, text } from '../table';

export const taskVibeMessages = storedTable('task_vibe_messages', 'tasks', {
  id: text('PRIMARY KEY'),
  taskId: text('NOT NULL'),
  role: text('NOT NULL').of<VibeMessage['role']>(),
  content: text('NOT NULL'),
  createdAt: text('NOT NULL'),
}).withIndexes({
  idx_vibe_messages_task: '(task_id)',
});

/** Notes about a project folder; they outlive the task that they came from. */
export const vibeMemories = storedTable('vibe_memories', 'memories', {
  id: text('PRIMARY KEY'),
  /** Digest of the folder's path. */
  projectKey: text('NOT NULL'),
  taskId: text(),
  kind: text("NOT NULL DEFAULT 'summary'").of<MemoryKind>(),
  title: text('NOT NULL'),
  content: text('NOT NULL'),
  source: text("NOT NULL DEFAULT 'auto'").of<VibeMemory['source']>(),
  pinned: flag('NOT NULL DEFAULT 0'),
  createdAt: text('NOT NULL'),
  updatedAt: text('NOT NULL'),
}).withIndexes({
  idx_vibe_memories_project: '(project_key, updated_at)',
  idx_vibe_memories_task: '(task_id)',
});

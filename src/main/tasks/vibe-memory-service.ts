import type { VibeMemory } from '#shared/records/chat-coding';
import type { Task } from '#shared/records/task';

import { standIn } from '../standin';

type MemoryInput = Pick<VibeMemory, 'title' | 'content'> &
  Partial<Pick<VibeMemory, 'id' | 'kind' | 'pinned'>>;

export const vibeMemoryService = standIn('The memory of projects', (missing) => ({
  listForTask: (_taskId: string): VibeMemory[] => [],
  upsertForTask: (_taskId: string, _memory: MemoryInput): VibeMemory => missing(),
  delete: (_id: string, _taskId: string): { id: string } => missing(),
  /** What the task's project has learned, as text for a model. */
  formatForPrompt: (_task: Pick<Task, 'id'>, _maxLength: number): string =>
    'No durable project memory yet.',
  /** Learns from what an agent did after a request. */
  recordRun: (
    _task: Pick<Task, 'id'>,
    _instruction: string,
    _log: string,
    _status: 'done' | 'error',
  ): VibeMemory | undefined => undefined,
}));

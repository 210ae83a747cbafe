import type { VibeMessage } from '#shared/records/chat-coding';
import { startOf } from '#shared/text/start-of';

import { taskRepo } from '../database/repos/task-repo';
import { vibeRepo } from '../database/repos/vibe-repo';
import { vibeMemoryService } from './vibe-memory-service';

export const MAX_MESSAGE_CHARS = 8000;

/** The chat about a task's workspace, and what the project remembers of it. */
export const taskChat = {
  vibeHistory: vibeRepo.list,

  vibeSave(taskId: string, role: VibeMessage['role'], content: string): VibeMessage {
    const message = vibeRepo.add(taskId, role, startOf(content, MAX_MESSAGE_CHARS));
    const task = taskRepo.get(taskId);
    if (role === 'assistant' && task) {
      const request = vibeRepo.list(taskId).findLast((earlier) => earlier.role === 'user');
      const instruction = request?.content ?? task.prompt ?? task.name;
      const outcome = /\[error\]/i.test(content) ? 'error' : 'done';
      vibeMemoryService.recordRun(task, instruction, content, outcome);
    }
    return message;
  },

  vibeClear(taskId: string): { id: string } {
    vibeRepo.clear(taskId);
    return { id: taskId };
  },

  vibeMemory: (taskId: string) => vibeMemoryService.listForTask(taskId),
  vibeMemoryUpdate: (
    taskId: string,
    memory: Parameters<typeof vibeMemoryService.upsertForTask>[1],
  ) => vibeMemoryService.upsertForTask(taskId, memory),
  vibeMemoryDelete: (id: string, taskId: string) => vibeMemoryService.delete(id, taskId),
};

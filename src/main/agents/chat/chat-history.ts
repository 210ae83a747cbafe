import type { TaskRefineState } from '#shared/records/chat-coding';
import { startOf } from '#shared/text/start-of';

import { taskRepo } from '../../database/repos/task-repo';
import { vibeRepo } from '../../database/repos/vibe-repo';
import { MAX_MESSAGE_CHARS } from '../../tasks/task-chat';
import { vibeMemoryService } from '../../tasks/vibe-memory-service';

/** What the user has written last in the chat of a task. */
export const latestRequest = (taskId: string): string | undefined =>
  vibeRepo.list(taskId).findLast(({ role }) => role === 'user')?.content;

/** Keeps what the agent did after a request: in the task's chat, and in the project's memory. */
export function keepAnswer(request: string, { taskId, status, logs }: TaskRefineState): void {
  const task = taskRepo.get(taskId);
  if (!task) return;
  vibeRepo.add(taskId, 'assistant', endOf(logs, MAX_MESSAGE_CHARS));
  const outcome = status === 'done' ? 'done' : 'error';
  vibeMemoryService.recordRun(task, request, logs.join('\n'), outcome);
}

/** The latest lines that fit. The last one says how it ended. */
function endOf(lines: readonly string[], maxChars: number): string {
  let text = '';
  for (const line of lines.toReversed()) {
    const longer = text ? `${line}\n${text}` : startOf(line, maxChars);
    if (longer.length > maxChars) break;
    text = longer;
  }
  return text;
}

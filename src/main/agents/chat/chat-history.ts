import type { TaskRefineState, VibeMessage } from '#shared/records/chat-coding';
import { startOf } from '#shared/text/start-of';

import { taskRepo } from '../../database/repos/task-repo';
import { vibeRepo } from '../../database/repos/vibe-repo';
import { MAX_MESSAGE_CHARS } from '../../tasks/task-chat';
import { vibeMemoryService } from '../../tasks/vibe-memory-service';

/** What the user has written last in the chat of a task. */
export const latestRequest = (taskId: string): string | undefined =>
  vibeRepo.list(taskId).findLast(({ role }) => role === 'user')?.content;

const CUT_OFF = '[error] Orvane ended before the agent was done. What it had changed is kept.';

/** The answers of agents that are still at work, by the task. */
const begun = new Map<string, { readonly id: string; readonly wayBack: string }>();

/**
 * Begins an answer before the agent changes anything, with the way back in the latest line. Orvane may
 * end before the agent does.
 */
export function beginAnswer(taskId: string, logs: readonly string[] = []): void {
  const wayBack = startOf(logs.at(-1) ?? '', 1000);
  const { id } = vibeRepo.add(taskId, 'assistant', textOf([...logs, CUT_OFF], wayBack));
  begun.set(taskId, { id, wayBack });
}

/** Keeps what an agent has done so far. */
export function keepProgress({ taskId, logs }: TaskRefineState): void {
  const answer = begun.get(taskId);
  if (answer) vibeRepo.change(answer.id, textOf([...logs, CUT_OFF], answer.wayBack));
}

export const isAtWork = ({ id, taskId }: VibeMessage): boolean => begun.get(taskId)?.id === id;

/** Keeps what the agent did after a request: in the task's chat, and in the project's memory. */
export function keepAnswer(request: string, { taskId, status, logs }: TaskRefineState): void {
  const { id, wayBack } = begun.get(taskId) ?? {};
  begun.delete(taskId);
  const task = taskRepo.get(taskId);
  if (!task) return;
  vibeRepo.add(taskId, 'assistant', textOf(logs, wayBack));
  if (id) vibeRepo.remove(id);
  const outcome = status === 'done' ? 'done' : 'error';
  vibeMemoryService.recordRun(task, request, logs.join('\n'), outcome);
}

/** The end of a log, and the way back before it, however long ago that was. */
function textOf(logs: readonly string[], wayBack = ''): string {
  const text = endOf(logs, MAX_MESSAGE_CHARS - wayBack.length - 1);
  return text.includes(wayBack) ? text : `${wayBack}\n${text}`;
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

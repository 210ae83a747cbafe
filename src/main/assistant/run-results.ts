import { IPC_EVENTS } from '#shared/channels';
import { messageOf } from '#shared/errors';
import { runProblem } from '#shared/records/assistant';
import type { Task } from '#shared/records/task';
import { codeBlock } from '#shared/text/code-block';

import { eventBus } from '../core/event-bus';
import { createLogger } from '../core/logger';
import { appRepo } from '../database/repos/app-repo';
import { assistantRepo } from '../database/repos/assistant-repo';
import { taskRepo } from '../database/repos/task-repo';
import { ENDED } from '../engine/run/run-task';
import { storeMessage } from './conversation-log';

const log = createLogger('assistant-service');

const NO_TEXT =
  '_(This run finished but produced no text answer — open the task to see any files it created.)_';

/**
 * Writes how a run ended into the conversation that it was started in, whoever looks at it. The
 * returned function ends that.
 */
export function followRuns(): () => void {
  for (const taskId of assistantRepo.listUnansweredRuns()) answerRun(taskRepo.get(taskId));
  return eventBus.on(IPC_EVENTS.taskUpdated, ({ payload }) => answerRun(payload));
}

/** Each end of a run is told once: a retry has an end of its own. */
export function answerRun(task: Task | null): void {
  if (!task || !ENDED.has(task.status)) return;
  try {
    const { question, answer } = assistantRepo.runMessages(task.id);
    if (!question?.sessionId) return;
    if (answer && answer.createdAt >= (task.completedAt ?? '')) return;
    storeMessage(question.sessionId, 'assistant', resultOf(task), task.id);
  } catch (error) {
    log.error('The result of a run is missing in its conversation', {
      taskId: task.id,
      error: messageOf(error),
    });
  }
}

function resultOf(task: Task): string {
  if (task.status !== 'COMPLETED') return runProblem(task);
  const text = task.reply?.trim();
  if (!text) return NO_TEXT;
  return isPlainText(task.input) ? codeBlock(text) : text;
}

/** Read as Markdown, a document that an app has laid out would lose its lines. */
const isPlainText = (input: Task['input']): boolean => {
  const appId = input?.['appId'];
  return typeof appId === 'string' && appRepo.get(appId)?.previewFormat === 'text';
};

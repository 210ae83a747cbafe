import type { VibeMessage } from '#shared/records/chat-coding';
import { startOf } from '#shared/text/start-of';
import { withinBudget } from '#shared/text/within-budget';

import { vibeRepo } from '../../database/repos/vibe-repo';
import { isSameText } from '../../tasks/run-summary';

const MAX_MESSAGES = 12;
const MAX_CHARS = 10_000;
const MAX_MESSAGE_CHARS = 1000;
const MAX_LOG_LINES = 8;

const OUTCOME = /^\[(?:success|error|warning)\]/i;

/** What was said in the chat of a task, for a model that gets the current request by itself. */
export function formatRecentTaskTranscript(taskId: string, currentInstruction = ''): string {
  const messages = vibeRepo.list(taskId).slice(-MAX_MESSAGES);
  if (messages.length === 0) return 'No previous vibe messages.';
  const earlier = messages.filter(
    ({ role, content }) => role !== 'user' || !isSameText(content, currentInstruction),
  );
  return withinBudget(earlier.map(formatMessage), MAX_CHARS).join('\n\n');
}

function formatMessage({ role, content }: VibeMessage): string {
  return role === 'user'
    ? `Previous user request (historical): ${beginningOf(content.trim())}`
    : `Previous assistant outcome (historical): ${outcomeIn(content)}`;
}

const beginningOf = (text: string): string =>
  text.length > MAX_MESSAGE_CHARS ? `${startOf(text, MAX_MESSAGE_CHARS)}...` : text;

/** How it ended with all that was answered, or else the end of the log. */
function outcomeIn(log: string): string {
  const lines = log
    .split('\n')
    .map((line) => line.trim())
    .filter(Boolean);
  const outcome = lines.findLastIndex((line) => OUTCOME.test(line));
  return outcome === -1
    ? lines.slice(-MAX_LOG_LINES).join('\n') || startOf(log, MAX_MESSAGE_CHARS)
    : beginningOf(lines.slice(outcome).join('\n'));
}

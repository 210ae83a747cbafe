import type { AssistantMessage, AssistantSession } from '#shared/records/assistant';

import { assistantRepo } from '../database/repos/assistant-repo';
import { getRetrievalEpoch } from '../settings/retrieval-epoch';
import { maskedStart } from './masked-start';

const MAX_MESSAGES = 12;
const MAX_MESSAGE_CHARS = 2000;
const MAX_HISTORY_CHARS = 10_000;

/** The latest answer and the latest page go along whole: the next question is often about them. */
const MAX_WHOLE_CHARS = 60_000;
const PAGE = /```html|<!doctype html|<html/i;

const NO_ANSWER = '(This question was given up before its answer.)';

export interface HistoryMessage extends Pick<AssistantMessage, 'role' | 'content'> {
  /** What its files say. */
  readonly files?: string | undefined;
}

export interface EarlierMessages {
  readonly messages: readonly HistoryMessage[];
  /** Left out, as they answered from an older search index. */
  readonly staleHistoryDropped: number;
}

/** What was said before in a conversation, as far as it counts for a question to this knowledge. */
export function earlierMessages(
  { id, knowledgeDocumentId }: AssistantSession,
  scopeKey: string | null,
  given: readonly HistoryMessage[] = [],
): EarlierMessages {
  // Another choice of documents begins anew: old answers would be taken for theirs.
  if (knowledgeDocumentId !== scopeKey) return { messages: [], staleHistoryDropped: 0 };
  const stored = assistantRepo.listMessages(id);
  const epoch = scopeKey && getRetrievalEpoch();
  const current = epoch
    ? stored.filter(({ createdAt }) => !createdAt || createdAt >= epoch)
    : stored;
  const files = assistantRepo.filesOf(current.map((message) => message.id));
  const known = current.map((message) => ({ ...message, files: files.get(message.id) }));
  return {
    messages: stored.length > 0 ? known : given,
    staleHistoryDropped: stored.length - current.length,
  };
}

/** The latest messages that fit into a prompt, oldest first. */
export function boundedHistory(messages: readonly HistoryMessage[]): HistoryMessage[] {
  const answers = messages.filter(({ role }) => role === 'assistant');
  const whole = new Set([answers.at(-1), answers.findLast(({ content }) => PAGE.test(content))]);
  const latest = new Set(messages.slice(-MAX_MESSAGES));
  let room = MAX_HISTORY_CHARS;
  let roomForWhole = MAX_WHOLE_CHARS;
  const kept: HistoryMessage[] = [];
  for (const message of messages.toReversed()) {
    const { role, content } = message;
    const isWhole = whole.has(message);
    if (!isWhole && !latest.has(message)) continue;
    const max = isWhole ? roomForWhole : Math.min(MAX_MESSAGE_CHARS, room);
    const text = maskedStart(content.trim(), max);
    if (isWhole) roomForWhole -= text.length;
    else room -= text.length;
    if (text) kept.push({ role, content: text });
  }
  return kept.toReversed();
}

/** A model that reads two questions in a row answers both. */
export function withAnswers(messages: readonly HistoryMessage[]): HistoryMessage[] {
  return messages.flatMap((message, index) =>
    message.role === 'user' && messages[index + 1]?.role !== 'assistant'
      ? [message, { role: 'assistant', content: NO_ANSWER }]
      : [message],
  );
}

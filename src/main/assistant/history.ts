import type { AssistantMessage, AssistantSession } from '#shared/records/assistant';
import { withinBudget } from '#shared/text/within-budget';

import { assistantRepo } from '../database/repos/assistant-repo';
import { getRetrievalEpoch } from '../settings/retrieval-epoch';
import { maskedStart } from './masked-start';

const MAX_MESSAGES = 12;
const MAX_MESSAGE_CHARS = 2000;
const MAX_HISTORY_CHARS = 10_000;

export type HistoryMessage = Pick<AssistantMessage, 'role' | 'content'>;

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
  return {
    messages: stored.length > 0 ? current : given,
    staleHistoryDropped: stored.length - current.length,
  };
}

/** The latest messages that fit into a prompt, oldest first. */
export function boundedHistory(messages: readonly HistoryMessage[]): HistoryMessage[] {
  const latest = messages
    .slice(-MAX_MESSAGES)
    .map(({ role, content }) => ({ role, content: maskedStart(content.trim(), MAX_MESSAGE_CHARS) }))
    .filter(({ content }) => content)
    .toReversed();
  const texts = latest.map(({ content }) => content);
  return withinBudget(texts, MAX_HISTORY_CHARS)
    .map((content, index) => ({ role: latest[index]?.role ?? 'user', content }))
    .toReversed();
}

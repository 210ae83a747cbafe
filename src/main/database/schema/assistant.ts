import type { AssistantContextKind, AssistantMessage } from '#shared/records/assistant';

import { flag, storedTable, text } from '../table';

export const assistantSessions = storedTable('assistant_sessions', 'assistant', {
  id: text('PRIMARY KEY'),
  title: text('NOT NULL'),
  isPinned: flag('NOT NULL DEFAULT 0'),
  projectPath: text(),
  /** What the last turn was answered from: one document, or a key for a group of them. */
  knowledgeDocumentId: text(),
  /** The item that the user attached to the conversation. */
  contextKind: text().of<AssistantContextKind>(),
  contextId: text(),
  createdAt: text('NOT NULL'),
  updatedAt: text('NOT NULL'),
}).withIndexes({
  idx_assistant_sessions_pinned_updated: '(is_pinned, updated_at DESC)',
});

export const assistantMessages = storedTable('assistant_messages', 'assistant', {
  id: text('PRIMARY KEY'),
  sessionId: text('REFERENCES assistant_sessions(id) ON DELETE CASCADE'),
  role: text('NOT NULL').of<AssistantMessage['role']>(),
  content: text('NOT NULL'),
  taskId: text(),
  createdAt: text('NOT NULL'),
}).withIndexes({
  idx_assistant_messages_created: '(created_at)',
  idx_assistant_messages_session: '(session_id, created_at)',
  idx_assistant_messages_task: '(task_id)',
});

/** What the files of a message say, as a model read it. */
export const assistantFiles = storedTable('assistant_files', 'assistant', {
  messageId: text('PRIMARY KEY REFERENCES assistant_messages(id) ON DELETE CASCADE'),
  content: text('NOT NULL'),
});

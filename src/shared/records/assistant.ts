/** A conversation with the assistant. */
export interface AssistantSession {
  readonly id: string;
  readonly title: string;
  readonly isPinned: boolean;
  readonly projectPath: string | null;
  /** What the last turn was answered from: one document, or a key for a group of them. */
  readonly knowledgeDocumentId: string | null;
  /** The item that the user attached. */
  readonly contextKind: AssistantContextKind | null;
  readonly contextId: string | null;
  readonly createdAt: string;
  readonly updatedAt: string;
}

export type AssistantContextKind = 'rag' | 'workflow' | 'app';

export interface AssistantMessage {
  readonly id: string;
  readonly sessionId: string | null;
  readonly role: 'user' | 'assistant';
  readonly content: string;
  /** The run that the message came from, if it did not come from the chat. */
  readonly taskId: string | null;
  readonly createdAt: string;
}

/** A page of the conversations. */
export interface AssistantSessionPage {
  readonly sessions: readonly AssistantSession[];
  /** On all pages. */
  readonly total: number;
  readonly hasMore: boolean;
}

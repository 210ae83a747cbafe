import type { RetrievalMode } from '#shared/records/knowledge';
import type { Task } from '#shared/records/task';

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

/** What the assistant answered to one message. */
export interface AssistantReply {
  readonly text: string;
  readonly sessionId: string;
  /** What the answer was drawn from, when knowledge was chosen. */
  readonly grounding?: AssistantGrounding;
  /** How many earlier messages were left out, as they answered from an older search index. */
  readonly staleHistoryDropped?: number;
  /** The names of the skills that were followed. */
  readonly skillsUsed?: readonly string[];
}

/** An answer on its way, for windows that did not ask for it. */
export interface AssistantTurn {
  readonly operationId: string;
  readonly question: AssistantMessage;
}

export interface AssistantGrounding {
  /** The title of the document, or "All 3 documents". */
  readonly documentTitle: string;
  readonly mode: RetrievalMode;
  /** How many passages the model was given, or the user was shown. */
  readonly blocks: number;
  /** How many of them fit the question. */
  readonly matched: number;
}

/** What a conversation is told of a run that ended without a result. */
export const runProblem = ({
  status,
  errorMessage,
}: Pick<Task, 'status' | 'errorMessage'>): string => errorMessage || `Run ${status.toLowerCase()}.`;

/** The code of the failure of a message whose answer the user stopped. */
export const ASSISTANT_CANCELLED = 'ASSISTANT_CANCELLED';

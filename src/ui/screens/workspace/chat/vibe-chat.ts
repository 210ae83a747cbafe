import type { Attachment } from '#shared/records/attachment';
import type { TaskRefineEvent, UserView, VibeMemory } from '#shared/records/chat-coding';

import type { ApprovalMode } from '../../../kit/agent/approval-modes';

/** What the composer hands over to be done. */
export interface VibePrompt {
  readonly text: string;
  readonly attachments: readonly Attachment[];
  readonly providerId: string | null;
  readonly model: string | null;
  /** Null leaves it to the agent's own policy. */
  readonly approvalMode?: ApprovalMode | null;
  /** What the user had in front of them. */
  readonly view?: UserView;
  /** Its record in the stored chat, once it has one. */
  readonly recordId?: string;
}

/** A prompt that waits until the agent is free. */
export interface QueuedPrompt extends VibePrompt {
  readonly id: string;
  /** Milliseconds since the epoch. */
  readonly queuedAt: number;
}

export type QueuePause = 'cancelled' | 'failed' | 'project_build' | 'reopened';

export interface VibeChatMessage {
  readonly id: number;
  readonly role: 'user' | 'assistant';
  readonly text: string;
  readonly status?: 'running' | 'done' | 'error';
  readonly events?: readonly TaskRefineEvent[];
  readonly collapsed?: boolean;
  readonly attachments?: readonly Attachment[];
  /** Milliseconds since the epoch, of a run that this window has followed. */
  readonly startedAt?: number;
  /** Of a prompt in the stored chat. */
  readonly recordId?: string;
  /** The snapshot with the changes of a run, once they are undone. */
  readonly undone?: string;
}

/** A note that is to be kept; one with an id replaces the note that has it. */
export type MemoryDraft = Pick<VibeMemory, 'title' | 'content'> &
  Partial<Pick<VibeMemory, 'id' | 'kind' | 'pinned'>>;

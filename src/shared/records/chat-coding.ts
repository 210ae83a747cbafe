/** A message of the chat about a task's workspace. */
export interface VibeMessage {
  readonly id: string;
  readonly taskId: string;
  readonly role: 'user' | 'assistant';
  readonly content: string;
  readonly createdAt: string;
}

export const MEMORY_KINDS = ['summary', 'decision', 'preference', 'fact'] as const;
export type MemoryKind = (typeof MEMORY_KINDS)[number];

/** A lasting note about a project folder; it outlives the task that it came from. */
export interface VibeMemory {
  readonly id: string;
  /** Digest of the folder's path. */
  readonly projectKey: string;
  readonly taskId: string | null;
  readonly kind: MemoryKind;
  readonly title: string;
  readonly content: string;
  /** "auto" for what a run left behind. */
  readonly source: 'auto' | 'user';
  readonly pinned: boolean;
  readonly createdAt: string;
  readonly updatedAt: string;
}

/** How far an agent has come that changes a workspace after a request, in a chat or a project build. */
export interface TaskRefineState {
  /** The task, or the project's spec, that is worked on. */
  readonly taskId: string;
  readonly status: 'running' | 'done' | 'failed';
  readonly message: string;
  /** The latest lines and entries, oldest first. */
  readonly logs: readonly string[];
  readonly events: readonly TaskRefineEvent[];
  readonly currentPhase?: string;
  /** In percent. */
  readonly progress?: number;
  /** Both say something once the work is done. */
  readonly summary?: string;
  readonly buildOk?: boolean | null;
}

export interface TaskRefineEvent {
  readonly id: string;
  readonly at: string;
  /** Such as "thought", "edit", "command" or "error". */
  readonly kind: string;
  readonly title: string;
  readonly detail: string | null;
}

/** What a user who writes to the agent has in front of them. */
export interface UserView {
  /** Below the workspace. */
  readonly path: string;
  /** The lines in which something is selected. */
  readonly selection?: SelectedLines;
}

export interface SelectedLines {
  /** From 1. */
  readonly from: number;
  readonly to: number;
  readonly text: string;
}

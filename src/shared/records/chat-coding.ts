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

/** What the user has to decide before a paused spec goes on. */
export interface CheckpointDirection {
  readonly specId: string;
  readonly cause: 'corrupt' | 'workspace_conflict' | 'agent_changed';
  readonly conflictingPaths: readonly string[];
  readonly missingPaths: readonly string[];
  /** Changed by the user, and none of the agent's business. */
  readonly safeUserPaths: readonly string[];
  readonly changedIdentity: readonly string[];
  readonly savedAt: string | null;
  /** Conflicting files whose saved contents are still there, and those whose are not. */
  readonly restorablePaths: readonly string[];
  readonly unrestorablePaths: readonly string[];
}

export interface CheckpointRestoreResult {
  readonly restored: readonly string[];
  /** Files whose saved contents are gone, or which could not be written. */
  readonly unavailable: readonly string[];
}

/** With which files a build goes on whose checkpoint no longer fits the folder. */
export const CHECKPOINT_RESOLUTIONS = ['continue', 'restart_from_current'] as const;
export type CheckpointResolution = (typeof CHECKPOINT_RESOLUTIONS)[number];

/** Whether a spec is paused because what was saved of its build no longer fits the files. */
export const isCheckpointDivergence = (message: string | null): boolean =>
  message?.startsWith('The saved continuation') ?? false;

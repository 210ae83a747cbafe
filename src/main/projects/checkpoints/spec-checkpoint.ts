import type { CheckpointResolution } from '#shared/projects/checkpoint-direction';
import type { ManifestEntry } from '#shared/worker-calls/scan';

import type { CheckpointStatus } from '../../database/schema/project-assurance';

/** What is known of one attempt to build a spec, so that another can go on from there. */
export interface SpecCheckpoint {
  readonly id: string;
  readonly projectId: string;
  readonly specId: string;
  readonly attemptId: string;
  readonly sequence: number;
  /** "corrupt" when it was stored but cannot be read. */
  readonly status: CheckpointStatus | 'corrupt';
  readonly provider: string | null;
  readonly model: string | null;
  readonly protocol: string | null;
  readonly continuationSummary: string;
  readonly remainingPlan: readonly string[];
  /** Oldest first. Only those that the agent must not repeat. */
  readonly completedActionIds: readonly string[];
  /** What this attempt wrote, and those before it from which it went on. */
  readonly touchedPaths: readonly string[];
  readonly manifest: readonly ManifestEntry[];
  readonly verificationState: string;
  readonly provenance: Readonly<Record<string, unknown>>;
  readonly guidanceFingerprint: string;
  readonly createdAt: string;
  readonly updatedAt: string;
}

export interface NewAttempt {
  readonly projectId: string;
  readonly specId: string;
  readonly workspaceRoot: string;
  readonly provider: string | null;
  readonly model: string | null;
  readonly protocol: string | null;
  /** What the spec is built by: another one makes an open checkpoint a question for the user. */
  readonly guidanceFingerprint: string;
  readonly verificationState: string;
  readonly resolution?: CheckpointResolution | undefined;
  /** What else the agent is and knows. */
  readonly provenance: Readonly<Record<string, unknown>>;
}

/** A change that the agent has made. */
export interface CompletedAction {
  readonly specId: string;
  readonly workspaceRoot: string;
  /** "<session>:<turn>:<fingerprint>" */
  readonly actionId: string;
  readonly action: string;
  readonly paths: readonly string[];
  /** Whether it may have changed more than its paths. */
  readonly openEndedMutation: boolean;
  readonly summary: string;
  readonly verificationState: string;
}

/** Whether an attempt can go on from the latest checkpoint. */
export interface CheckpointResumeAssessment {
  /**
   * "none" and "restarted" begin anew from the folder as it is, "continue" and "reconciled" go on,
   * and the others open no attempt: the user decides first.
   */
  readonly decision: 'none' | 'continue' | 'reconciled' | 'diverged' | 'corrupt' | 'restarted';
  readonly cause?: 'agent_changed' | 'guidance_changed';
  readonly changedIdentity: readonly string[];
  readonly changedPaths: readonly string[];
  readonly conflictingPaths: readonly string[];
  /** Changed by the user, and none of the agent's business. */
  readonly safeUserPaths: readonly string[];
  /** Only when the folder was compared. */
  readonly missingPaths?: readonly string[];
  /** That of the new attempt, or the one that stands in its way. */
  readonly checkpoint: SpecCheckpoint | null;
  /** There when a new attempt was opened. */
  readonly attemptId?: string;
}

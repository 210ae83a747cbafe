import type { CheckpointStatus } from '../../database/schema/project-assurance';

/** A file as it was, by its path below the project's folder. */
export interface ManifestEntry {
  readonly path: string;
  readonly sizeBytes: number;
  readonly fingerprint: string;
}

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
  /** Oldest first. */
  readonly completedActionIds: readonly string[];
  readonly touchedPaths: readonly string[];
  readonly manifest: readonly ManifestEntry[];
  readonly verificationState: string;
  readonly provenance: Readonly<Record<string, unknown>>;
  readonly guidanceFingerprint: string;
  readonly createdAt: string;
  readonly updatedAt: string;
}

/** Whether an attempt can go on from the latest checkpoint. */
export interface CheckpointResumeAssessment {
  readonly decision: 'none' | 'continue' | 'reconciled' | 'diverged' | 'corrupt' | 'restarted';
  readonly cause?: 'agent_changed' | 'guidance_changed';
  readonly changedIdentity: readonly string[];
  readonly changedPaths: readonly string[];
  readonly conflictingPaths: readonly string[];
  /** Changed by the user, and none of the agent's business. */
  readonly safeUserPaths: readonly string[];
  /** Only when the folder was compared. */
  readonly missingPaths?: readonly string[];
  readonly checkpoint: SpecCheckpoint | null;
  /** There when a new attempt was opened. */
  readonly attemptId?: string;
}

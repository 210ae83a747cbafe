/** The stages that a release passes, in this order. */
export const RELEASE_STAGES = ['development', 'test', 'production'] as const;
export type ReleaseStage = (typeof RELEASE_STAGES)[number];

/** The stage that must hold a release before the next one takes it. */
export const PREREQUISITES: Readonly<Record<ReleaseStage, ReleaseStage | null>> = {
  development: null,
  test: 'development',
  production: 'test',
};

/** One record that belongs to a release. */
export interface PromotionArtifact {
  readonly kind: 'workflow' | 'template' | 'app' | 'form' | 'integration';
  readonly id: string;
  readonly name: string;
  /** Only workflows have one. */
  readonly version?: string;
  /** SHA-256 of the content. */
  readonly hash: string;
}

/** An artifact beside the one that the latest release of the stage holds. */
export interface ComparedArtifact extends PromotionArtifact {
  readonly change: 'added' | 'changed' | 'unchanged' | 'removed';
}

/** What a promotion of the stored workflow to a stage would bring, and what stands in its way. */
export interface PromotionPreview {
  readonly workflowId: string;
  readonly workflowName: string;
  readonly workflowVersion: string;
  readonly target: ReleaseStage;
  /** SHA-256 over the artifacts: it changes with anything that the release would hold. */
  readonly fingerprint: string;
  readonly artifacts: readonly ComparedArtifact[];
  /** Names of credentials that the release needs, never their values. */
  readonly secretReferences: readonly string[];
  /** Sentences for the user. With any of these, nothing can be promoted. */
  readonly blockers: readonly string[];
  readonly warnings: readonly string[];
  readonly approvalRequired: boolean;
  readonly prerequisite: ReleaseStage | null;
  readonly prerequisiteSatisfied: boolean;
  /** The stage holds exactly this release already. */
  readonly alreadyCurrent: boolean;
  readonly reviewRequired: boolean;
  readonly reviewApproved: boolean;
  /** The approved review. */
  readonly reviewRequestId: string | null;
}

/** A release as lists show it, without what it holds. */
export interface WorkflowRelease {
  readonly id: string;
  readonly workflowId: string;
  readonly workflowName: string;
  readonly workflowVersion: string;
  readonly environment: ReleaseStage;
  readonly fingerprint: string;
  readonly artifactCount: number;
  readonly secretReferences: readonly string[];
  readonly note: string;
  readonly approved: boolean;
  readonly createdAt: string;
  /** Production releases have one: SHA-256 over the release. */
  readonly integritySeal: string | null;
  /** True for production releases. */
  readonly immutable: boolean;
}

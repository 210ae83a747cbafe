import type { ComparedArtifact } from '#shared/workflow/promotion/release';

export const REVIEW_GATES = ['optional', 'required'] as const;
export const REVIEW_TARGETS = ['test', 'production'] as const;
export const REVIEW_DECISIONS = ['approve', 'request-changes'] as const;

export type ReviewTarget = (typeof REVIEW_TARGETS)[number];
export type ReviewDecision = (typeof REVIEW_DECISIONS)[number];

/** One policy for all workflows. */
export interface ConfigurationReviewPolicy {
  /** Whether a release needs an approved review before it goes to production. */
  readonly productionReview: (typeof REVIEW_GATES)[number];
  /** The folder whose git repository takes the reviews, unless a review names another. */
  readonly repositoryPath: string;
}

export interface Reviewer {
  readonly displayName: string;
  /** Empty for a user who is not signed in. */
  readonly email: string;
}

export interface ConfigurationReviewVote {
  readonly id: string;
  readonly reviewer: Reviewer;
  readonly decision: ReviewDecision;
  readonly note: string;
  readonly createdAt: string;
}

export interface ConfigurationReviewComment {
  readonly id: string;
  readonly author: Reviewer;
  readonly body: string;
  readonly createdAt: string;
}

/** Where the manifest of a review was committed. */
export interface ConfigurationReviewGitEvidence {
  readonly repositoryRoot: string;
  readonly branch: string;
  readonly commitSha: string;
  /** Below the root, with "/". */
  readonly artifactPath: string;
  /** Without user name and password. Null when the repository has no remote. */
  readonly remoteUrl: string | null;
  readonly cleanBeforeCommit: true;
}

/** The sign-off of one exact release. */
export interface ConfigurationReviewRequest {
  readonly id: string;
  readonly workflowId: string;
  readonly workflowName: string;
  readonly workflowVersion: string;
  readonly target: ReviewTarget;
  readonly fingerprint: string;
  readonly title: string;
  readonly description: string;
  readonly state: 'open' | 'approved' | 'changes-requested' | 'closed';
  /** The workflow is no longer what was reviewed. */
  readonly stale: boolean;
  readonly author: Reviewer;
  readonly artifacts: readonly ComparedArtifact[];
  readonly secretReferences: readonly string[];
  readonly git: ConfigurationReviewGitEvidence;
  /** The newest first, like the comments. */
  readonly votes: readonly ConfigurationReviewVote[];
  readonly comments: readonly ConfigurationReviewComment[];
  readonly createdAt: string;
  readonly updatedAt: string;
}

export interface ConfigurationReviewStatus {
  readonly policy: ConfigurationReviewPolicy;
  /** The newest first. */
  readonly requests: readonly ConfigurationReviewRequest[];
  readonly canManagePolicy: boolean;
  readonly canCreate: boolean;
  readonly canDecide: boolean;
}

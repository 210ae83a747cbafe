/** A folder that agents build, spec by spec. */
export interface Project {
  readonly id: string;
  readonly name: string;
  readonly description: string | null;
  readonly status: 'draft' | 'queued' | 'running' | 'paused' | 'failed' | 'completed';
  /** Why the project is paused or needs the user, and the sentence that goes with it. */
  readonly statusReason: ProjectStatusReason | null;
  readonly statusDetail: string | null;
  readonly workspaceRoot: string;
  readonly parentProjectId: string | null;
  /** Place among the parent's projects. */
  readonly projectOrder: number | null;
  /** Rules that every agent of the project follows. */
  readonly aiRules: readonly string[];
  readonly defaultWorkflowId: string | null;
  /** The agent of every build; none leaves the choice to each build. */
  readonly agentProviderId: string | null;
  readonly agentModel: string | null;
  /** What earlier builds did, as Markdown. */
  readonly memory: string | null;
  readonly verification: ProjectVerification | null;
  readonly createdAt: string;
  readonly updatedAt: string;
}

export type ProjectStatusReason =
  | 'user'
  | 'decision'
  | 'checkpoint'
  | 'environment'
  | 'interrupted'
  | 'failed'
  | 'final_checks'
  | 'known_failures';

/** The verdict of the last check of a whole project. */
export interface ProjectVerification {
  /** "accepted" when the user took known failures. */
  readonly status: 'passed' | 'no_checks' | 'accepted' | 'failed';
  readonly at: string;
  readonly checks: readonly {
    readonly label: string;
    readonly command: string;
    readonly status: 'passed' | 'blocked' | 'cancelled' | 'failed';
    readonly exitCode: number | null;
    readonly summary: string;
  }[];
  /** Of all files that were checked. Verdicts of earlier versions have none. */
  readonly fingerprint?: string;
  /** When the files were first seen to differ from those checked. */
  readonly changedAt: string | null;
}

/** A Markdown file of a project. Its content stays on disk. */
export interface ProjectSpec {
  readonly id: string;
  readonly projectId: string;
  /** Below the project's folder. */
  readonly fileName: string;
  /** A spec is built; a skill is given to every build. */
  readonly kind: 'spec' | 'skill';
  readonly title: string;
  /** Place among the files of its kind. */
  readonly specOrder: number;
  readonly status: 'queued' | 'running' | 'done' | 'failed' | 'paused';
  readonly errorMessage: string | null;
  /** "grandfathered" specs were done before verification existed, and count as accepted. */
  readonly assuranceStatus:
    | 'not_started'
    | 'implementing'
    | 'awaiting_verification'
    | 'grandfathered'
    | SpecAssuranceResult['status'];
  readonly completionContract: SpecCompletionContract | null;
  readonly assuranceResult: SpecAssuranceResult | null;
  /** Stays when the spec waits for another build. */
  readonly builtAt: string | null;
  /** Why a spec that was built needs another build. */
  readonly staleReason: string | null;
  /** Digest of the file when it was last built. */
  readonly builtHash: string | null;
  readonly createdAt: string;
  readonly updatedAt: string;
}

/** What a spec must deliver, read from its text before the build. */
export interface SpecCompletionContract {
  readonly version: 1;
  readonly specContentHash: string;
  readonly requiresFileChanges: boolean;
  /** `source` is the text in which the path or symbol was found. */
  readonly expectedPaths: readonly { readonly path: string; readonly source: string }[];
  readonly requiredSymbols: readonly {
    readonly kind: string;
    readonly name: string;
    readonly source: string;
  }[];
  readonly verificationCommands: readonly string[];
  readonly acceptanceCriteria: readonly string[];
  readonly dependencies: readonly { readonly specId: string; readonly title: string }[];
  readonly guidance: {
    readonly rules: readonly { readonly text: string; readonly hash: string }[];
    readonly skills: readonly {
      readonly title: string;
      readonly fileName: string;
      readonly contentHash: string;
    }[];
  };
  /** Digest of all of the above. */
  readonly contractId: string;
  readonly derivedAt: string;
}

/** What an inspection of the workspace found, whatever the agent said. */
export interface SpecAssuranceResult {
  readonly version: 1;
  readonly contractId: string;
  readonly status: 'verified' | 'partially_verified' | 'failed' | 'blocked';
  readonly decidedAt: string;
  readonly workspaceFingerprint: string;
  readonly changedFiles: readonly {
    readonly path: string;
    readonly exists: boolean;
    readonly sizeBytes: number;
    readonly contentHash: string;
  }[];
  readonly commandEvidence: readonly {
    readonly command: string;
    readonly exitCode: number;
    readonly outputSummary: string;
  }[];
  readonly checks: readonly {
    readonly id: string;
    readonly label: string;
    readonly mandatory: boolean;
    readonly passed: boolean;
    readonly detail: string;
    readonly paths?: readonly string[];
  }[];
  readonly summary: string;
}

/** A repository inside a task's workspace. */
export interface GitRepository {
  /** Below the workspace folder; empty for the folder itself. */
  readonly path: string;
  readonly name: string;
}

export interface GitFileStatus {
  readonly path: string;
  readonly status: 'untracked' | 'added' | 'deleted' | 'modified' | 'conflicted';
  /** One letter each, as git reports them. */
  readonly workingDirCode: string;
  readonly indexCode: string;
}

export type GitUnderWay = 'merge' | 'rebase';

/** A file can stand in both lists; one in conflict stands among the changes alone. */
export interface GitStatus {
  readonly hasGit: boolean;
  readonly changes: readonly GitFileStatus[];
  readonly staged: readonly GitFileStatus[];
  /** What git has begun and a commit finishes. */
  readonly underWay?: GitUnderWay;
}

/** Git's refusals are answers, not failures of the command. */
export interface GitOutcome {
  readonly success: boolean;
  readonly error?: string;
}

export interface GitCommitOutcome extends GitOutcome {
  readonly commit?: string;
  /** There was nothing to commit. */
  readonly skipped?: boolean;
}

export interface GitSnapshotOutcome extends GitOutcome {
  /** Names the snapshot: it is a commit that lies on no branch. */
  readonly commit?: string;
  /** Of the files that matter, those that it lacks: git ignores them, say. */
  readonly missing?: readonly string[];
}

export interface GitRestoreOutcome extends GitOutcome {
  /** The snapshot of the files as they were before. */
  readonly before?: string;
  /** The files that are as they were again. */
  readonly changed?: readonly string[];
  /** What stayed as it is, each with the reason. */
  readonly left?: readonly string[];
}

export interface GitDiffLine {
  readonly type: 'normal' | 'added' | 'deleted';
  readonly content: string;
  /** From 1; a line that one side lacks has no number there. */
  readonly originalLineNum?: number;
  readonly modifiedLineNum?: number;
}

export interface GitDiff {
  readonly diffLines: readonly GitDiffLine[];
  readonly originalContent: string;
  readonly modifiedContent: string;
}

export interface GitHistory {
  readonly commits: readonly {
    readonly hash: string;
    readonly date: string;
    readonly message: string;
    readonly author_name: string;
  }[];
  readonly hasMore: boolean;
}

export interface GitBranches {
  readonly current: string;
  readonly branches: readonly string[];
  /** There is a remote repository to push to. */
  readonly hasOrigin: boolean;
  readonly error?: string;
}

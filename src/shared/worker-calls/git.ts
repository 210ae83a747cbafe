import type { Framework } from '#shared/worker-calls/build';

/** A personal access token or password for a remote over HTTPS, with its user name. */
export interface GitCredentials {
  readonly username: string;
  readonly token: string;
}

/** What a checkout holds, in short. */
export interface RepositorySummary {
  readonly framework: Framework;
  readonly language: string;
  readonly entryPoints: readonly string[];
  readonly dependencies: readonly string[];
  readonly buildCommands: readonly string[];
  readonly fileCount: number;
}

export interface Clone {
  payload: {
    readonly workspaceDir: string;
    readonly repositoryUrl: string;
    readonly branch?: string;
    readonly targetDir?: string;
    readonly cloneIntoWorkspaceRoot?: boolean;
    /** A clone takes the place of what is there. Only for folders that Orvane made itself. */
    readonly replacesExisting?: boolean;
    readonly credentials?: GitCredentials;
  };
  result: { readonly repoDir: string };
}

export interface Commit {
  payload: {
    readonly workspaceDir: string;
    readonly message: string;
    readonly authorName?: string;
    readonly authorEmail?: string;
  };
  result: { readonly commit: string };
}

export interface Status {
  payload: { readonly workspaceDir: string };
  result: {
    readonly current: string | null;
    readonly modified: readonly string[];
    readonly created: readonly string[];
  };
}

export interface Index {
  payload: { readonly workspaceDir: string };
  result: RepositorySummary;
}

import type { BuildCapsule } from '#shared/projects/build-capsule';

/** What to look for in the files of a folder. */
export interface LineSearch {
  readonly root: string;
  /** A file or folder below the root; empty for all of it. */
  readonly scope: string;
  /** What a single file is called in the findings. */
  readonly fileName?: string;
  /** A text in any letter case, or a regular expression between slashes. */
  readonly query: string;
  /** Patterns of files that are not looked into. */
  readonly protectedPaths: readonly string[];
}

export interface LineFindings {
  /** Each with its file and number: `src/a.ts:3: the line`. */
  readonly lines: readonly string[];
  /** Files that the pattern took too long on. */
  readonly slowFiles: readonly string[];
  /** The time was up before all files were searched. */
  readonly stopped: boolean;
}

/** What a workspace held at some moment. */
export interface WorkspaceLook {
  /** For the next look. Only the thread reads it: it can be long. */
  readonly seen: string;
  /** How many files were added, removed or changed since the look before. */
  readonly changed: number;
}

/** The files that are the output of work, by their paths, each with a fingerprint of its contents. */
export type WorkspaceOutputState = ReadonlyMap<string, string>;

/** A file as it was, by its path below the root. */
export interface ManifestEntry {
  readonly path: string;
  readonly sizeBytes: number;
  readonly fingerprint: string;
}

/**
 * Questions about whole folders: answering them can take long, and grows with what users keep there.
 */
export interface ScanCalls {
  /** The entries of one folder in order, folders with a "/" at the end. */
  list: { input: { readonly folder: string }; result: readonly string[] };
  /** The folder's upper levels, one entry a line, as a model reads them. */
  tree: { input: { readonly root: string }; result: string };
  /** What each script exports and imports; empty for other projects. */
  symbols: { input: { readonly root: string }; result: string };
  /** Fails when the query is no regular expression, though it looks like one. */
  search: { input: LineSearch; result: LineFindings };
  /** Looks at the files, as many as it takes to tell what a command changed. */
  look: {
    input: {
      readonly root: string;
      readonly protectedPaths: readonly string[];
      readonly before?: string;
    };
    result: WorkspaceLook;
  };
  /** Whether any file was written after that time, in milliseconds. Installed packages don't count. */
  hasNewer: { input: { readonly root: string; readonly than: number }; result: boolean };
  outputState: { input: { readonly root: string }; result: WorkspaceOutputState };
  /**
   * The same files as a list in JSON (`ManifestEntry`), sorted by their paths. That of many files is
   * long: only who needs its entries should parse it.
   */
  manifest: {
    input: {
      readonly root: string;
      /** An earlier answer, and the files and folders that alone may have changed since. */
      readonly earlier?: { readonly manifest: string; readonly changed: readonly string[] };
      /** The files whose contents are kept, and the folder that they are kept in. */
      readonly kept?: { readonly store: string; readonly paths: readonly string[] };
    };
    result: string;
  };
  /** Keeps a file that is about to be replaced. False when its contents would be lost. */
  keepFile: { input: { readonly store: string; readonly file: string }; result: boolean };
  /** Those of the fingerprints whose contents are kept. */
  keptAmong: {
    input: { readonly store: string; readonly fingerprints: readonly string[] };
    result: readonly string[];
  };
  readKept: {
    input: { readonly store: string; readonly fingerprint: string };
    result: Uint8Array | undefined;
  };
  /** Deletes the contents that no fingerprint names and that were not used since that time. */
  releaseKept: {
    input: {
      readonly store: string;
      readonly fingerprints: readonly string[];
      readonly unusedSince: number;
    };
    result: number;
  };
  /** The files that tell with what the modules of a project are built, in the order of their paths. */
  markers: { input: { readonly root: string }; result: readonly string[] };
  /** What files hold now, by their paths below the root. Those that are gone are missing. */
  fileStates: {
    input: { readonly root: string; readonly paths: readonly string[] };
    result: ReadonlyMap<string, { readonly hash: string; readonly bytes: number }>;
  };
  /** The packages that the manifests of a project name. */
  dependencies: { input: { readonly root: string }; result: BuildCapsule['sbom'] };
  /** The files that seem to have a secret written into them, by their paths below the root. */
  secrets: { input: { readonly root: string }; result: readonly string[] };
  /** The first path in the folder that one of the patterns covers. */
  findCovered: {
    input: {
      readonly root: string;
      readonly folder: string;
      readonly patterns: readonly string[];
    };
    result: string | undefined;
  };
}

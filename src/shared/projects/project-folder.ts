/** What a folder holds that somebody wants to make a project of. */
export interface ProjectFolderInspection {
  readonly path: string;
  readonly exists: boolean;
  readonly isDirectory: boolean;
  readonly empty: boolean;
  readonly hasSpecs: boolean;
  /** Another project that uses it already. */
  readonly projectName: string | null;
}

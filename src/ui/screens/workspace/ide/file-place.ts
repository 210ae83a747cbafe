/** A line of a file in the workspace. */
export interface FilePlace {
  readonly path: string;
  /** From 1. */
  readonly line: number;
}

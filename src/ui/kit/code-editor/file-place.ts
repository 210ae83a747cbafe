/** A line of a file. */
export interface FilePlace {
  readonly path: string;
  /** From 1. */
  readonly line: number;
}

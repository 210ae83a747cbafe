/** A file that was written for the user. */
export interface ExportedFile {
  readonly path: string;
  readonly fileName: string;
  readonly directory: string;
  readonly bytes: number;
  /** How many records it holds. */
  readonly entries: number;
}

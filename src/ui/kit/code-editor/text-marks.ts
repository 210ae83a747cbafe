/** A merge conflict that git has left in a text. All numbers are of lines, from 0. */
export interface ConflictBlock {
  readonly startLine: number;
  /** Where the text begins that both sides have changed, if git wrote it down. */
  readonly baseLine?: number;
  readonly separatorLine: number;
  readonly endLine: number;
}

/** Lines of a text, from 1, that git would tell about. */
export interface GitLineChanges {
  readonly added: readonly number[];
  readonly modified: readonly number[];
  /** Lines that others were deleted before; at the end of the text, after. */
  readonly removed: readonly number[];
}

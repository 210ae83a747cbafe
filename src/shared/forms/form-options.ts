/** The choices that a lookup found, or a sentence about why there are none. */
export interface FormOptions {
  readonly options: readonly string[];
  readonly error?: string;
}

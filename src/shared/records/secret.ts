/** A secret as lists show it. Its value never leaves the main process. */
export interface SecretKeyEntry {
  readonly key: string;
  readonly createdAt: string;
  readonly updatedAt: string;
  /** Its value was sealed with a key that this computer lacks. */
  readonly isLost?: true;
}

/** Follows the name of a secret whose value can't be read here, as after a restore. */
export const LOST_SECRET =
  'was saved on another computer, or its key has been lost. Enter it again.';

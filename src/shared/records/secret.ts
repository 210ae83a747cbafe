/** A secret as lists show it. Its value never leaves the main process. */
export interface SecretKeyEntry {
  readonly key: string;
  readonly createdAt: string;
  readonly updatedAt: string;
}

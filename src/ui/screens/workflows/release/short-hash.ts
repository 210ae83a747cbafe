/** As much of a fingerprint, a hash or a commit id as people compare. */
export const shortHash = (value: string): string => value.slice(0, 10);

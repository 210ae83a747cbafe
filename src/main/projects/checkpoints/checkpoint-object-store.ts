import { standIn } from '../../standin';

export const checkpointObjectStore = standIn('The checkpoint store', () => ({
  /** Deletes every object that no live fingerprint names, and answers how many it deleted. */
  sweep: (_liveFingerprints: string[]): number => 0,
}));

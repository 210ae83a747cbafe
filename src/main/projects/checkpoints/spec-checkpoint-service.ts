import { standIn } from '../../standin';

export const specCheckpointService = standIn('The spec checkpoint', () => ({
  /** The fingerprints of all files that a checkpoint still refers to. */
  liveFingerprints: (): string[] => [],
}));

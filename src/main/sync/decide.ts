import type { OwnSnapshot } from '#shared/worker-calls/sync';

import type { ManifestEntry } from './sync-client';

/** The last state of a collection that this computer and the cloud service had in common. */
export interface Agreement {
  readonly revision: number;
  /** What the manifest said of that revision. */
  readonly contentHash: string;
  /** Of the snapshot here. It differs from the other where something of it stays here. */
  readonly ownHash: string;
}

export type SyncStep = 'rest' | 'agree' | 'upload' | 'download' | 'ask';

type Here = Pick<OwnSnapshot, 'hash' | 'isEmpty'>;

/** What becomes of a collection: has it changed here, and has it changed there? */
export function decide(here: Here, there?: ManifestEntry, agreed?: Agreement): SyncStep {
  if (!there) return here.isEmpty ? 'rest' : 'upload';
  const changedThere = hasMoved(there, agreed);
  const changedHere = agreed ? here.hash !== agreed.ownHash : !here.isEmpty;
  if (!changedHere && !changedThere) return 'rest';
  if (here.hash === there.contentHash) return 'agree';
  if (!changedHere) return 'download';
  // Whoever cleared this computer may not have meant all others.
  return changedThere || here.isEmpty ? 'ask' : 'upload';
}

/** Whether the cloud service holds another copy than the one that both sides had. */
export const hasMoved = (there?: ManifestEntry, agreed?: Agreement): boolean =>
  there?.revision !== agreed?.revision || there?.contentHash !== agreed?.contentHash;

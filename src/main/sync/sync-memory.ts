import { z } from 'zod';

import { SYNC_COLLECTION_IDS, type SyncCollectionId } from '#shared/channels/sync';

import { settingsRepo } from '../database/repos/settings-repo';
import type { Agreement } from './decide';
import type { ManifestEntry } from './sync-client';

const ENABLED_KEY = 'sync.autoSync.enabled';
const STATE_KEY = 'sync.collectionState.v1';

const memorySchema = z.partialRecord(
  z.enum(SYNC_COLLECTION_IDS),
  z.object({
    agreed: z
      .object({ revision: z.int(), contentHash: z.string(), ownHash: z.string() })
      .optional(),
    /** The hash of what was being sent when the answer had not come yet. */
    sending: z.string().optional(),
  }),
);
type Memory = z.infer<typeof memorySchema>;

/** What this profile remembers of the cloud service. */
export const syncMemory = {
  isEnabled: (): boolean => settingsRepo.get(ENABLED_KEY) === 'true',
  setEnabled: (enabled: boolean): void => settingsRepo.set(ENABLED_KEY, String(enabled)),

  /** Nothing after a copy was restored or removed: whatever differs then is the user's to decide. */
  forget: (): void => settingsRepo.remove(STATE_KEY),
  forgetCollection: (id: SyncCollectionId): void => write(id, {}),
  hasAgreements: (): boolean => Object.values(read()).some(({ agreed }) => agreed),

  agreement(id: SyncCollectionId, there?: ManifestEntry): Agreement | undefined {
    const { agreed, sending } = read()[id] ?? {};
    if (!there || sending === undefined || there.contentHash !== sending) return agreed;
    // It arrived, though Orvane ended or the line broke before the answer came.
    const { revision, contentHash } = there;
    const settled = { revision, contentHash, ownHash: sending };
    syncMemory.agree(id, settled);
    return settled;
  },
  agree: (id: SyncCollectionId, agreed: Agreement): void => write(id, { agreed }),
  /**
   * What is emptied here differs from the copies elsewhere until the user has chosen a side, whatever
   * is made in its place meanwhile.
   */
  emptied(id: SyncCollectionId): void {
    const { agreed, sending } = read()[id] ?? {};
    if (agreed || sending !== undefined) {
      write(id, { agreed: { revision: -1, contentHash: '', ownHash: '' } });
    }
  },
  beginSending: (id: SyncCollectionId, hash: string): void =>
    write(id, { ...read()[id], sending: hash }),
};

function read(): Memory {
  try {
    return memorySchema.parse(JSON.parse(settingsRepo.get(STATE_KEY) ?? '{}'));
  } catch {
    return {};
  }
}

const write = (id: SyncCollectionId, state: Memory[SyncCollectionId]): void =>
  settingsRepo.set(STATE_KEY, JSON.stringify({ ...read(), [id]: state }));

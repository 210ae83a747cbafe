/*
 * Gives runThread the handlers for reading, sealing and comparing a collection. An arriving
 * snapshot is unpacked, which checks its hash, before it is compared.
 */
import type { SyncCalls } from '#shared/worker-calls/sync';

import { runThread } from '../runtime/run-thread';
import { compareSnapshots } from './compare-snapshots';
import { readCollection } from './read-collection';
import { seal, unpack } from './sealing';

runThread<SyncCalls>({
  read: ({ filePath, collection }) => readCollection(filePath, collection),
  seal: ({ bytes, key }) => seal(bytes, key),
  compare: ({ own, sealed, collection, key }) =>
    compareSnapshots(own, unpack(sealed, key), collection),
});

/*
 * Serves the knowledge calls in a worker thread. Most work on the search index and share its one
 * open database; rankStored instead reads a database file named in its input.
 */
import type { KnowledgeCalls } from '#shared/worker-calls/knowledge';

import { runThread } from '../runtime/run-thread';
import { rankStored } from './rank-stored';
import {
  closeIndex,
  dropBuilds,
  findVectors,
  findWords,
  keepOnly,
  openForUse,
  writeBuild,
} from './search-index';

runThread<KnowledgeCalls>({
  open: openForUse,
  write: writeBuild,
  drop: dropBuilds,
  keepOnly,
  close: closeIndex,
  findWords,
  findVectors,
  rankStored,
});

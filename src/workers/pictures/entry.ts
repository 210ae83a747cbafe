/*
 * Lets a thread answer join calls with one joined PNG.
 */
import type { PictureCalls } from '#shared/worker-calls/pictures';

import { runThread } from '../runtime/run-thread';
import { joinTiles } from './join-tiles';

runThread<PictureCalls>({ join: joinTiles });

import type { PictureCalls } from '#shared/picture-calls';

import { runThread } from '../runtime/run-thread';
import { joinTiles } from './join-tiles';

runThread<PictureCalls>({ join: joinTiles });

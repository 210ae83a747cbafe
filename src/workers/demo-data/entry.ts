/*
 * Serves refresh calls on a thread, passing file and time to the refresh function.
 */
import type { DemoDataCalls } from '#shared/demo-data/demo-data-calls';

import { runThread } from '../runtime/run-thread';
import { refreshDemoDatabase } from './refresh-demo-database';

runThread<DemoDataCalls>({
  refresh: ({ file, now }) => refreshDemoDatabase(file, now),
});

import type { DashboardCalls } from '#shared/dashboards/query-calls';

import { WorkThread } from '../../workers/work-thread';
import { assertWanted } from './query-cancelled';

/** Widgets compute over many records, which would hold up the main loop. */
const thread = new WorkThread<DashboardCalls>('dashboards');
let lastDone: Promise<void> = Promise.resolve();

/** One call after another: what takes too long is ended, and takes no other widget with it. */
export async function compute<Name extends keyof DashboardCalls>(
  name: Name,
  input: DashboardCalls[Name]['input'],
  signal?: AbortSignal,
): Promise<DashboardCalls[Name]['result']> {
  const before = lastDone;
  const { promise, resolve } = Promise.withResolvers<void>();
  lastDone = promise;
  try {
    await before;
    assertWanted(signal);
    return await thread.call(name, input);
  } finally {
    resolve();
  }
}

/** Lets go of the database, before that is closed. */
export const stopComputing = (): void => thread.end();

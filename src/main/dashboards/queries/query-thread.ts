import type { DashboardCalls } from '#shared/dashboards/query-calls';
import type { WidgetQueryResult } from '#shared/dashboards/query-result';

import { WorkThread } from '../../workers/work-thread';
import { assertWanted } from './query-cancelled';

/** Widgets compute over many records, which would hold up the main loop. */
const thread = new WorkThread<DashboardCalls>('dashboards');
const TIMEOUT_MS = 60_000;

/**
 * The thread works on one call while it has the next. All others wait here, where their time does not
 * run yet: what takes too long ends with the thread.
 */
const lanes: Promise<void>[] = [Promise.resolve(), Promise.resolve()];
let calls = 0;

export async function compute<Name extends keyof DashboardCalls>(
  name: Name,
  input: DashboardCalls[Name]['input'],
  signal?: AbortSignal,
): Promise<DashboardCalls[Name]['result']> {
  const lane = calls++ % lanes.length;
  const before = lanes[lane];
  const { promise, resolve } = Promise.withResolvers<void>();
  lanes[lane] = promise;
  try {
    await before;
    assertWanted(signal);
    return await thread.call(name, input, { timeoutMs: TIMEOUT_MS });
  } finally {
    resolve();
  }
}

/** Tells of a widget that asks soon: one pass over a table reads what all of them need. */
export function expectWidget(input: DashboardCalls['expect']['input']): void {
  if (input.data.kind !== 'table') return;
  // What is wrong shows in the query itself, which ends first.
  thread.call('expect', input, { timeoutMs: 5 * TIMEOUT_MS }).catch(() => {});
}

/** Computes what a widget shows. */
export function computeWidget(
  input: DashboardCalls['query']['input'],
  signal?: AbortSignal,
): Promise<WidgetQueryResult> {
  expectWidget(input);
  return compute('query', input, signal);
}

/** Lets go of the database, before that is closed. */
export const stopComputing = (): void => thread.end();

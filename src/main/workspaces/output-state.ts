import type { ScanCalls, WorkspaceOutputState } from '#shared/scan-work';

import { WorkThread } from '../workers/work-thread';

/** The first look at a large project reads all of it. */
const TIMEOUT_MS = 10 * 60_000;

/** Every file that somebody made in a workspace, with what it holds. */
export async function captureWorkspaceOutputState(root: string): Promise<WorkspaceOutputState> {
  const thread = new WorkThread<ScanCalls>('scan');
  try {
    return await thread.call('outputState', { root }, { timeoutMs: TIMEOUT_MS });
  } finally {
    thread.end();
  }
}

/** The paths that were added, removed or changed from one to the other, in order. */
export function workspaceOutputChanges(
  before: WorkspaceOutputState,
  after: WorkspaceOutputState,
): string[] {
  const paths = new Set([...before.keys(), ...after.keys()]);
  return [...paths].filter((path) => before.get(path) !== after.get(path)).sort();
}

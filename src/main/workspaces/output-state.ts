import type { WorkspaceOutputState } from '#shared/worker-calls/scan';

import { folderReader } from '../workers/folder-reader';

/** Every file that somebody made in a workspace, with what it holds. */
export const captureWorkspaceOutputState = (root: string): Promise<WorkspaceOutputState> =>
  folderReader(root).call('outputState', { root });

/** The paths that were added, removed or changed from one to the other, in order. */
export function workspaceOutputChanges(
  before: WorkspaceOutputState,
  after: WorkspaceOutputState,
): string[] {
  const paths = new Set([...before.keys(), ...after.keys()]);
  return [...paths].filter((path) => before.get(path) !== after.get(path)).sort();
}

/*
 * Maps the git calls to their handlers. Indexing alone is adapted here, because summarize takes a
 * folder and a signal instead of payload and context.
 */
import type { WorkerHandlers } from '../runtime/run-worker';
import { clone } from './clone';
import { commit } from './commit';
import { status } from './status';
import { summarize } from './summarize';

export const gitOperations: WorkerHandlers<'git'> = {
  'git:clone': clone,
  'git:commit': commit,
  'git:status': status,
  'git:index': ({ workspaceDir }, { signal }) => summarize(workspaceDir, signal),
};

/*
 * Stages what has changed in the task's checkout and commits it under the given author. The author
 * is set before the commit, on the same git instance, which also carries the call's abort signal.
 */
import { commitStaged, openRepository, setAuthor } from '#node/git/repository';

import type { WorkerHandler } from '../runtime/run-worker';
import { checkoutFolder } from './checkout-folder';

export const commit: WorkerHandler<'git:commit'> = async (
  { workspaceDir, message, authorName, authorEmail },
  { signal },
) => {
  const git = openRepository(checkoutFolder(workspaceDir), undefined, { signal });
  await setAuthor(git, { name: authorName, email: authorEmail });
  await git.raw('add', '.');
  return { commit: await commitStaged(git, message) };
};

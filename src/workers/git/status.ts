/*
 * Reports the current branch and the modified and created files of the task's checkout.
 * Uncommitted changes inside submodules are left out, but a submodule that stands on another
 * commit still counts.
 */
import { readRepository } from '#node/git/read-repository';

import type { WorkerHandler } from '../runtime/run-worker';
import { checkoutFolder } from './checkout-folder';

export const status: WorkerHandler<'git:status'> = async ({ workspaceDir }, { signal }) => {
  const git = await readRepository(checkoutFolder(workspaceDir), undefined, { signal });
  const { current, modified, created } = await git.status(['--ignore-submodules=dirty']);
  return { current, modified, created };
};

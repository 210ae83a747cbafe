import type { SimpleGit } from 'simple-git';

import { messageOf } from '#shared/errors';

import { getSettings } from '../../settings/settings';
import { succeeds } from './commits';

export const currentBranch = async (git: SimpleGit): Promise<string> =>
  (await git.raw('branch', '--show-current')).trim();

export async function push(git: SimpleGit): Promise<void> {
  const branch = await currentBranch(git);
  await git.raw('push', '--progress', 'origin', branch ? `HEAD:${branch}` : 'HEAD');
}

export async function pull(git: SimpleGit): Promise<void> {
  const branch = await currentBranch(git);
  // A branch that was only pushed follows none of the other side yet.
  const follows = !branch || (await succeeds(git.raw('rev-parse', '@{upstream}')));
  await git.raw(
    'pull',
    '--progress',
    ...(await merging(git)),
    ...(follows ? [] : ['origin', branch]),
  );
}

/** Git refuses to join two lines of work until somebody has chosen how. Merging is its old way. */
async function merging(git: SimpleGit): Promise<string[]> {
  const chosen = git.raw('config', '--get-regexp', '^(pull|branch\\..*)\\.rebase$');
  return (await succeeds(chosen)) ? [] : ['--no-rebase'];
}

/** Fetches a remote repository into one that may hold files already. */
export async function pullFrom(git: SimpleGit, address: string): Promise<void> {
  await succeeds(git.raw('remote', 'remove', 'origin'));
  await git.raw('remote', 'add', 'origin', address);
  const isNew = !(await succeeds(git.raw('rev-parse', '--verify', '--quiet', 'HEAD')));
  const failures: string[] = [];
  for (const branch of new Set([getSettings().git.defaultBranch, 'main', 'master'])) {
    try {
      // The branch has the same name here, or the first push would make a second one there.
      if (isNew) await git.raw('symbolic-ref', 'HEAD', `refs/heads/${branch}`);
      await git.raw('pull', '--progress', ...(await merging(git)), 'origin', branch);
      return;
    } catch (error) {
      failures.push(messageOf(error));
    }
  }
  // A branch that exists and could not be pulled says more than one that does not exist.
  const telling = failures.find((failure) => !failure.includes("couldn't find remote ref"));
  throw new Error(telling || failures.at(-1) || `Could not pull ${address}`);
}

import type { SimpleGit } from 'simple-git';

import { currentBranch, succeeds } from './repository';

/** Brings what is new on the other side into the branch that is checked out. */
export async function pull(git: SimpleGit, ...from: string[]): Promise<void> {
  await git.raw('pull', '--progress', ...(await merging(git)), ...(await source(git, from)));
}

/** Git refuses to join two lines of work until somebody has chosen how. Merging is its old way. */
async function merging(git: SimpleGit): Promise<string[]> {
  const chosen = git.raw('config', '--get-regexp', '^(pull|branch\\..*)\\.rebase$');
  return (await succeeds(chosen)) ? [] : ['--no-rebase'];
}

async function source(git: SimpleGit, given: string[]): Promise<string[]> {
  if (given.length > 0) return given;
  const branch = await currentBranch(git);
  // A branch that was only pushed follows none of the other side yet.
  const follows = !branch || (await succeeds(git.raw('rev-parse', '@{upstream}')));
  return follows ? [] : ['origin', branch];
}

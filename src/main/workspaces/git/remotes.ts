import type { SimpleGit } from 'simple-git';

import { currentBranch, openRepository, succeeds } from '#node/git/repository';
import { pull } from '#node/git/pull';
import { messageOf } from '#shared/errors';
import { splitLogin } from '#shared/git/remote-address';

import { getSettings } from '../../settings/settings';
import { standInAuthor } from './commits';
import { keepLogin, reachKnownRemote } from './kept-login';
import { refuseWhileUnderWay } from './under-way';

/** The one place of a workspace where a login can be entered. It is kept, sealed, for later commands. */
const loginAdvice =
  'Choose "Clone Repository…" and write both into its address, as in https://name:token@example.com/project.git.';

export const pushBranch = (folder: string): Promise<void> =>
  reachKnownRemote('origin', { folder, loginAdvice, pushes: true }, async (git) => {
    const branch = await currentBranch(git);
    if (!branch) await refuseWhileUnderWay(git);
    await git.raw('push', '--progress', 'origin', branch ? `HEAD:${branch}` : 'HEAD');
  });

export const pullBranch = async (folder: string): Promise<void> =>
  reachKnownRemote(
    await followedRemote(folder),
    { folder, loginAdvice, settings: await standInAuthor(folder) },
    pull,
  );

export const fetchRemote = async (folder: string): Promise<void> =>
  reachKnownRemote(await followedRemote(folder), { folder, loginAdvice }, async (git) => {
    await git.raw('fetch', '--progress');
  });

/** A branch that only this side knows has nothing to pull: the first push makes it on the other. */
export async function syncBranch(folder: string): Promise<void> {
  await pullBranch(folder).catch((error: unknown) => {
    if (!isUnknownThere(messageOf(error))) throw error;
  });
  await pushBranch(folder);
}

const isUnknownThere = (failure: string): boolean => failure.includes("couldn't find remote ref");

/** The remote that git turns to when it is not told of one. */
async function followedRemote(folder: string): Promise<string> {
  const git = openRepository(folder);
  const branch = await currentBranch(git);
  const remote = await git.raw('config', `branch.${branch}.remote`).catch(() => '');
  return remote.trim() || 'origin';
}

/** The name of another origin until all of it is here. */
const NEW_ORIGIN = 'orvane-new-origin';

/**
 * Fetches a remote repository into one that may hold files already, and makes it the origin. Where
 * that fails or breaks off, the origin stays what it was: nothing is pushed to an address on trial.
 */
export async function pullFrom(git: SimpleGit, folder: string, written: string): Promise<void> {
  const hasOrigin = await succeeds(git.raw('remote', 'get-url', 'origin'));
  const name = hasOrigin ? NEW_ORIGIN : 'origin';
  await succeeds(git.raw('remote', 'remove', NEW_ORIGIN));
  try {
    await pullNewRemote(git, folder, name, written);
    await keepLogin(folder, written);
  } catch (error) {
    if (hasOrigin) await succeeds(git.raw('remote', 'remove', name));
    throw error;
  }
  if (!hasOrigin) return;
  await git.raw('remote', 'remove', 'origin');
  await git.raw('remote', 'rename', name, 'origin');
}

async function pullNewRemote(
  git: SimpleGit,
  folder: string,
  name: string,
  written: string,
): Promise<void> {
  const { address, login: credentials } = splitLogin(written);
  await git.raw('remote', 'add', name, address);
  const settings = await standInAuthor(folder);
  const isNew = !(await succeeds(git.raw('rev-parse', '--verify', '--quiet', 'HEAD')));
  const failures: string[] = [];
  for (const branch of new Set([getSettings().git.defaultBranch, 'main', 'master'])) {
    try {
      // The branch has the same name here, or the first push would make a second one there.
      if (isNew) await git.raw('symbolic-ref', 'HEAD', `refs/heads/${branch}`);
      await reachKnownRemote(name, { folder, loginAdvice, credentials, settings }, (remote) =>
        pull(remote, name, branch),
      );
      return;
    } catch (error) {
      failures.push(messageOf(error));
    }
  }
  // A branch that exists and could not be pulled says more than one that does not exist.
  const telling = failures.find((failure) => !isUnknownThere(failure));
  throw new Error(telling || failures.at(-1) || `Could not pull ${address}`);
}

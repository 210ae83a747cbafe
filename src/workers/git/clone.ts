/*
 * Brings a repository into a workspace as a shallow clone, or pulls when the workspace root
 * already is one. Git writes into a randomly named draft folder next to the target, or inside it
 * when the target is the root, and a finished clone gets its place by renames. A failed or aborted
 * clone therefore leaves the target as it was. The set of drafts is shared by the calls in this
 * process and tells running clones from leftovers, which are swept before a new draft is made.
 */
import { randomUUID } from 'node:crypto';
import { mkdir, readdir, rename, rm } from 'node:fs/promises';
import { dirname, join } from 'node:path';

import { reachAddress, reachRemote } from '#node/git/reach-remote';
import { holdsRepository } from '#node/git/repository';
import { pull } from '#node/git/pull';
import { messageOf } from '#shared/errors';
import { withoutLogin } from '#shared/git/remote-address';
import type { PayloadOf, ResultOf } from '#shared/worker-protocol';

import type { CallContext } from '../runtime/run-worker';
import { checkoutFolder } from './checkout-folder';

/** A clone grows in a folder of this name and gets its own when it is whole. */
const DRAFT = '.orvane-clone-';
const PROGRESS_INTERVAL_MS = 5000;

/**
 * Paths of drafts that calls in this process still use. Any other folder with the draft prefix is
 * taken for a leftover and deleted.
 */
const drafts = new Set<string>();

/** Clones the newest commit of a repository, or refreshes one that is the workspace itself. */
export async function clone(
  payload: PayloadOf<'git:clone'>,
  { progress, signal }: CallContext,
): Promise<ResultOf<'git:clone'>> {
  const { workspaceDir, repositoryUrl, branch, credentials, targetDir } = payload;
  const isRoot = payload.cloneIntoWorkspaceRoot ?? false;
  // An explicit target wins even over the workspace root.
  const repoDir = targetDir ?? (isRoot ? workspaceDir : checkoutFolder(workspaceDir));
  const call = { credentials, signal, onProgress: atIntervals(progress) };

  if (isRoot && holdsRepository(repoDir)) {
    progress('Repository already exists in task root; pulling latest changes...');
    await reachRemote('origin', { folder: repoDir, ...call }, pull);
    return { repoDir };
  }
  // Draft and target share a folder, so the renames need not cross file systems. A target of
  // /w/repo gets a draft such as /w/.orvane-clone-1a2b3c4d; for a root of /w the draft lies in /w
  // itself.
  const parent = isRoot ? repoDir : dirname(repoDir);
  await mkdir(parent, { recursive: true });
  // Must come before the check for a filled folder: in a root, a leftover draft would count as
  // content and block every later clone.
  await removeLeftDrafts(parent);
  // Replacing does not apply to a root, which has to be empty whatever the payload says.
  if (isRoot || !payload.replacesExisting) await failIfFilled(repoDir, isRoot);

  progress(`Cloning ${withoutLogin(repositoryUrl)}…`);
  const draft = join(parent, `${DRAFT}${randomUUID().slice(0, 8)}`);
  // Registered before git creates the folder, so that a call running alongside does not sweep it
  // away.
  drafts.add(draft);
  try {
    await reachAddress(repositoryUrl, { folder: parent, ...call }, (git, address) => {
      // Without a branch git takes the remote's default one. The "--" further on keeps an address
      // that begins with a dash from being read as an option.
      const which = branch ? ['--branch', branch] : [];
      return git.raw('clone', '--depth', '1', '--progress', ...which, '--', address, draft);
    }).catch((error: unknown) => {
      const isMissing = /Remote branch .+ not found in upstream/.test(messageOf(error));
      throw isMissing
        ? new Error(`The repository has no branch "${branch}". Choose one that it has.`)
        : error;
    });
    // The last point at which an abort leaves the target untouched.
    signal.throwIfAborted();
    await (isRoot ? moveEntries(draft, repoDir) : takePlace(draft, repoDir));
  } finally {
    // After a replacement the draft is gone already, which "force" tolerates; after a move into
    // the root an empty folder is left to remove.
    await rm(draft, { recursive: true, force: true });
    drafts.delete(draft);
  }
  progress('Clone complete.');
  return { repoDir };
}

/** Passes on what git says, but not each percent of it. */
function atIntervals(progress: CallContext['progress']): (line: string) => void {
  // Nothing is passed on in the first five seconds. A percent line at 6 s goes through and the
  // next one can follow at 11 s; lines without a percent sign are dropped.
  let next = Date.now() + PROGRESS_INTERVAL_MS;
  return (line) => {
    if (Date.now() < next || !line.includes('%')) return;
    next = Date.now() + PROGRESS_INTERVAL_MS;
    progress(line.slice(0, 200));
  };
}

async function failIfFilled(folder: string, isRoot: boolean): Promise<void> {
  const entries = await readdir(folder).catch((error: unknown) => {
    // A folder that does not exist is as good as an empty one. Other failures, such as missing
    // permission, must not pass for that.
    if (Object(error).code === 'ENOENT') return [];
    throw error;
  });
  if (entries.length === 0) return;
  if (isRoot) {
    throw new Error(
      'Cannot clone into task root because the workspace is not empty. Use the default repo/ checkout folder or start with an empty task workspace.',
    );
  }
  const wayOut = holdsRepository(folder)
    ? 'Set workspaceMode to "reuse-or-clone" to work with it as it is, or move it away.'
    : 'Move it away first.';
  throw new Error(
    `Cannot clone into ${folder}: that folder is there already, and Orvane does not delete what it did not make. ${wayOut}`,
  );
}

/** What a clone left behind that died with its process. */
async function removeLeftDrafts(parent: string): Promise<void> {
  const left = (await readdir(parent))
    .filter((name) => name.startsWith(DRAFT))
    .map((name) => join(parent, name))
    .filter((path) => !drafts.has(path));
  await Promise.all(left.map((path) => rm(path, { recursive: true, force: true })));
}

/** The old checkout is there until the new one is. */
async function takePlace(draft: string, folder: string): Promise<void> {
  const old = `${draft}-old`;
  // Tells whether there was an old checkout, since only then is there something to put back or
  // remove.
  const replaces = await rename(folder, old).then(
    () => true,
    (error: unknown) => {
      if (Object(error).code === 'ENOENT') return false;
      throw error;
    },
  );
  try {
    await rename(draft, folder);
  } catch (error) {
    // The new checkout did not get its place, so the old one returns before the error goes on.
    if (replaces) await rename(old, folder);
    throw error;
  }
  await rm(old, { recursive: true, force: true });
}

/** The repository comes last: where it is, everything else is too. */
async function moveEntries(draft: string, folder: string): Promise<void> {
  const names = (await readdir(draft)).filter((name) => name !== '.git');
  // One rename after the other: run in parallel, ".git" could arrive before the files it
  // describes.
  for (const name of [...names, '.git']) await rename(join(draft, name), join(folder, name));
}

import type { SimpleGit } from 'simple-git';

import { SOURCE_SETTING } from '#node/git/git-client';
import { type RemoteCall, reachRemote, remoteAddress } from '#node/git/reach-remote';
import { openRepository } from '#node/git/repository';
import { isSameServer, splitLogin } from '#shared/git/remote-address';
import type { GitCredentials } from '#shared/worker-calls/git';

import { decryptSecret, encryptSecret } from '../../core/crypto';

/**
 * Remembers the login that stood in a repository's address, so that later commands there have it too.
 * Git would keep it as plain text; this can be read on this machine only.
 */
export async function keepLogin(folder: string, written: string): Promise<void> {
  if (!splitLogin(written).login) return;
  await openRepository(folder).raw('config', '--local', SOURCE_SETTING, encryptSecret(written));
}

/**
 * Runs a command of git that talks to a remote repository. Without credentials of its own it gets
 * those that the repository was cloned with, as long as the server is the same.
 */
export async function reachKnownRemote<Result>(
  remote: string,
  call: RemoteCall & { readonly pushes?: boolean },
  command: (git: SimpleGit) => Promise<Result>,
): Promise<Result> {
  const credentials = call.credentials ?? (await keptLogin(call.folder, remote, call.pushes));
  return reachRemote(remote, { ...call, credentials }, command);
}

export async function keptLogin(
  folder: string,
  remote: string,
  pushes?: boolean,
): Promise<GitCredentials | undefined> {
  const git = openRepository(folder);
  try {
    const kept = await git.raw('config', '--local', '--get', SOURCE_SETTING);
    const { address, login } = splitLogin(decryptSecret(kept.trim()));
    const current = await remoteAddress(git, remote, pushes);
    return current && isSameServer(new URL(address), new URL(current)) ? login : undefined;
  } catch {
    // There is none, or it came from another machine. The server will say that it needs one.
    return undefined;
  }
}

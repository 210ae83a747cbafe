import type { SimpleGit } from 'simple-git';

import { safeOutboundFetch } from '#node/network/safe-outbound-fetch';
import { messageOf } from '#shared/errors';
import { isSameServer, isWebAddress, splitLogin, withoutLogin } from '#shared/git/remote-address';
import type { GitCredentials } from '#shared/worker-calls/git';

import { createGit, type GitOptions } from './git-client';
import { encodeCredentials, type GitSetting, sanitizeGitError } from './git-environment';
import { onlyHere, openRepository } from './repository';

export interface RemoteCall extends GitOptions {
  /** Where git runs. */
  readonly folder: string;
  /** For the server of the address alone. */
  readonly credentials?: GitCredentials;
  readonly blockTimeoutMs?: number;
  /** A sentence for a user whose login is missing or refused: where to enter another one. */
  readonly loginAdvice?: string;
}

const REDIRECTED = /returned error: 30[1278]/;
const REFUSED =
  /terminal prompts disabled|could not read (?:Username|Password)|Authentication failed|returned error: 40[13]/;

const REDIRECT_TIMEOUT_MS = 30_000;

/**
 * Runs a command of git that talks to the repository at an address. The command gets the address
 * without a login that stands in it: that is sent as the credentials are, to this one server only.
 */
export async function reachAddress<Result>(
  written: string,
  { folder, blockTimeoutMs, credentials, loginAdvice, ...options }: RemoteCall,
  command: (git: SimpleGit, address: string) => Promise<Result>,
): Promise<Result> {
  const { address, login: writtenLogin } = splitLogin(written);
  const given = encodeCredentials(credentials) ? credentials : writtenLogin;
  const attempt = (real: string) => {
    const login = given && isWebAddress(real) ? { ...given, address: real } : undefined;
    const env = onlyHere(folder, options.env);
    const settings = [...(options.settings ?? []), ...redirections([written, address], real)];
    return command(
      createGit(folder, blockTimeoutMs, login, { ...options, env, settings }),
      address,
    );
  };
  try {
    return await attempt(address).catch(async (error: unknown) => {
      if (!given || !REDIRECTED.test(messageOf(error))) throw error;
      return attempt(await newAddress(address, given, options.signal));
    });
  } catch (error) {
    throw explain(sanitizeGitError(error, given), address, given, loginAdvice);
  }
}

/** The same for a remote repository by its name, such as "origin". */
export async function reachRemote<Result>(
  remote: string,
  call: RemoteCall & { readonly pushes?: boolean },
  command: (git: SimpleGit) => Promise<Result>,
): Promise<Result> {
  const address = await remoteAddress(openRepository(call.folder), remote, call.pushes);
  if (address) return reachAddress(address, call, (git) => command(git));
  const name = withoutLogin(remote);
  throw new Error(
    `The repository knows no remote "${name}". Tell it the address in the terminal: git remote add ${name} <address>`,
  );
}

/** Where a remote repository lies, by its name. With the login that stands in the address. */
export function remoteAddress(
  git: SimpleGit,
  remote: string,
  pushes = false,
): Promise<string | undefined> {
  return git.raw('remote', 'get-url', ...(pushes ? ['--push'] : []), '--', remote).then(
    (address) => address.trim(),
    () => undefined,
  );
}

/** Sends git to another address than those that are written down for it. */
const redirections = (written: readonly string[], real: string): GitSetting[] =>
  [...new Set(written)]
    .filter((address) => address !== real)
    .flatMap((address): GitSetting[] => [
      [`url.${real}.insteadOf`, address],
      [`url.${real}.pushInsteadOf`, address],
    ]);

/**
 * Where the server has moved a repository. Git itself would take the credentials along wherever it
 * is sent, so it follows no redirect, and this one only within the server.
 */
async function newAddress(
  address: string,
  credentials: GitCredentials,
  signal?: AbortSignal,
): Promise<string> {
  const start = new URL(address);
  const timeout = AbortSignal.timeout(REDIRECT_TIMEOUT_MS);
  let reached = start;
  const response = await safeOutboundFetch(
    `${address.replace(/\/+$/, '')}/info/refs?service=git-upload-pack`,
    {
      headers: { authorization: `Basic ${encodeCredentials(credentials)}` },
      signal: signal ? AbortSignal.any([signal, timeout]) : timeout,
    },
    {
      label: 'The git server',
      beforeHop(url) {
        reached = url;
        if (isSameServer(start, url)) return;
        throw new Error(
          `${start.host} sends git on to ${url.host}, which does not get the user name and token that were meant for ${start.host}. If you trust it, use the repository's address there.`,
        );
      },
    },
  );
  await response.body?.cancel();
  return reached.href.replace(/\/info\/refs\?.*$/, '');
}

/** A refused login, told to the person who can mend it. Everything else git says well enough. */
function explain(
  error: Error,
  address: string,
  credentials?: GitCredentials,
  advice = credentials ? '' : 'Enter both.',
): Error {
  if (!isWebAddress(address) || !REFUSED.test(error.message)) return error;
  const { host } = new URL(address);
  const repository = withoutLogin(address);
  const reason = credentials
    ? `${host} did not accept the user name and token for ${repository}. Check that both are right, still valid, and may use this repository.`
    : `${host} asks for a user name and a token for ${repository}.`;
  const words = error.message.split('\n').filter((line) => line.startsWith('remote: '));
  return new Error([`${reason} ${advice}`.trim(), ...words].join('\n'), { cause: error });
}

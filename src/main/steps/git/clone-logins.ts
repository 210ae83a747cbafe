import { remoteAddress } from '#node/git/reach-remote';
import { openRepository } from '#node/git/repository';
import { isSameServer, isWebAddress, splitLogin } from '#shared/git/remote-address';
import type { GitCredentials } from '#shared/worker-calls/git';
import type { RunTask } from '#shared/workflow/step-context';

interface CloneLogin {
  readonly address: string;
  readonly credentials: GitCredentials;
}

/** By the checkouts of a run. They are as old as the run, and are written nowhere. */
const logins = new WeakMap<RunTask, Map<string, CloneLogin>>();

/** For a step that reads more of a repository than the run has cloned. */
export const cloneLogins = {
  remember(task: RunTask, folder: string, written: string, credentials?: GitCredentials): void {
    if (!credentials) return;
    const ofRun = logins.get(task) ?? new Map<string, CloneLogin>();
    logins.set(task, ofRun.set(folder, { address: splitLogin(written).address, credentials }));
  },

  /** Only for the server that it was given for. */
  async find(task: RunTask, folder: string, remote: string): Promise<GitCredentials | undefined> {
    const login = logins.get(task)?.get(folder);
    if (!login || !isWebAddress(login.address)) return undefined;
    const current = await remoteAddress(openRepository(folder), remote);
    if (!current || !isWebAddress(current)) return undefined;
    return isSameServer(new URL(login.address), new URL(current)) ? login.credentials : undefined;
  },
};

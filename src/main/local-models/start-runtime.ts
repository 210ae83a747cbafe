import { spawn, type ChildProcess } from 'node:child_process';
import { closeSync, existsSync, openSync } from 'node:fs';
import { open } from 'node:fs/promises';
import { homedir } from 'node:os';
import { join } from 'node:path';
import { setTimeout as delay } from 'node:timers/promises';

import { messageOf } from '#shared/errors';

import { getAppPaths } from '../core/paths';
import { READY, type ReportProgress } from './install-progress';
import { checkHealth, findDesktopApp } from './runtime-health';
import { describeStartFailure, isSupportedPlatform } from './runtime-platforms';
import { getLocalDaemonBaseUrl } from '../providers/runtime/runtime-target';

export const START_TIMEOUT_MS = 180_000;
export const DESKTOP_APP_GRACE_MS = 25_000;
export const POLL_INTERVAL_MS = 750;
/** A runtime may end because another one holds its address, which then answers soon. */
const ENDED_GRACE_MS = 10_000;
const QUIET_SECONDS = 5;
const MAX_STDERR_CAPTURE = 8000;

/** The publisher's script makes this service where the system has such, and starts it. */
const LINUX_SERVICE = '/etc/systemd/system/ollama.service';

interface StartOptions {
  readonly executable: string;
  readonly justInstalled: boolean;
  readonly tell: ReportProgress;
  readonly cancel: AbortSignal;
}

/**
 * Starts the runtime and waits until it answers. It is the user's from then on, and goes on when
 * Orvane ends.
 */
export async function startDaemon(options: StartOptions): Promise<void> {
  const { executable, justInstalled, tell, cancel } = options;
  cancel.throwIfAborted();
  const baseUrl = getLocalDaemonBaseUrl();
  const platform = isSupportedPlatform(process.platform) ? process.platform : 'linux';
  let deadline = Date.now() + START_TIMEOUT_MS;
  tell({ status: 'starting', percent: null, message: 'Starting Ollama…' });

  const app = findDesktopApp(platform);
  const failures: string[] = [];
  const note = (error: Error) => failures.push(messageOf(error));
  if (app) {
    const command = platform === 'darwin' ? ['/usr/bin/open', '-a', app] : [app];
    startDetached(command).once('error', note);
  }
  if (app || (justInstalled && existsSync(LINUX_SERVICE))) {
    const graceEnd = Date.now() + DESKTOP_APP_GRACE_MS;
    if (await waitForHealth(baseUrl, () => graceEnd, options)) return tell(READY);
  }

  if (!(await checkHealth(baseUrl)).reachable) {
    startDetached([executable, 'serve'], errorFile())
      .once('error', note)
      .once('exit', () => (deadline = Math.min(deadline, Date.now() + ENDED_GRACE_MS)));
  }
  if (await waitForHealth(baseUrl, () => deadline, options)) return tell(READY);
  const reported = [...failures, await readReported()].join('\n');
  throw new Error(describeStartFailure(platform, baseUrl, reported));
}

/** Waits until the runtime answers, or until the deadline, which may change meanwhile. */
async function waitForHealth(
  baseUrl: string,
  deadline: () => number,
  { tell, cancel }: StartOptions,
): Promise<boolean> {
  const startedAt = Date.now();
  for (;;) {
    cancel.throwIfAborted();
    if ((await checkHealth(baseUrl)).reachable) return true;
    if (Date.now() >= deadline()) return false;
    const seconds = Math.round((Date.now() - startedAt) / 1000);
    const message = `Waiting for Ollama to become ready…${seconds > QUIET_SECONDS ? ` ${seconds}s` : ''}`;
    tell({ status: 'starting', percent: null, message });
    await delay(POLL_INTERVAL_MS, undefined, { signal: cancel }).catch(() => {});
  }
}

/** Errors go to a file, not to a pipe: a write to the pipe would end the program once we are gone. */
function startDetached(command: readonly string[], errors?: string): ChildProcess {
  const [program = '', ...args] = command;
  // Windows runs such a file only through its shell.
  const shell = /\.cmd$/i.test(program);
  const log = errors === undefined ? 'ignore' : openSync(errors, 'w', 0o600);
  try {
    const child = spawn(shell ? `"${program}"` : program, args, {
      cwd: homedir(),
      shell,
      detached: true,
      windowsHide: true,
      stdio: ['ignore', 'ignore', log],
    });
    child.unref();
    return child;
  } finally {
    if (typeof log === 'number') closeSync(log);
  }
}

const errorFile = (): string => join(getAppPaths().logs, 'ollama-errors.txt');

/** The last words of the runtime. */
async function readReported(): Promise<string> {
  try {
    await using file = await open(errorFile());
    const { size } = await file.stat();
    const position = Math.max(0, size - MAX_STDERR_CAPTURE);
    const { buffer, bytesRead } = await file.read({ position, length: MAX_STDERR_CAPTURE });
    return buffer.toString('utf8', 0, bytesRead);
  } catch {
    return '';
  }
}

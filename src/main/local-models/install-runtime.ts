/*
 * Goes from cheap to costly to get a runtime answering: it asks the local address, then looks for
 * an installed program, and downloads an installer only if both fail. A program found or newly
 * installed is then started. One abort signal runs through the later steps, and progress is told
 * along the way, with an error or cancelled report before the promise rejects. A shared record of
 * the running installation lets later callers join it or cancel it.
 */
import { mkdtemp, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { setTimeout as delay } from 'node:timers/promises';

import { messageOf } from '#shared/errors';

import { downloadInstaller } from './download-installer';
import { CANCELLED_MESSAGE, READY, type ReportProgress } from './install-progress';
import { runLinuxInstallScript } from './installers/linux';
import { installMacApp } from './installers/macos';
import { runWindowsInstaller } from './installers/windows';
import { checkHealth, findOllamaExecutable } from './runtime-health';
import { installerSpecFor, isSupportedPlatform, type InstallerSpec } from './runtime-platforms';
import { getLocalDaemonBaseUrl } from '../providers/runtime/runtime-target';
import { POLL_INTERVAL_MS, startDaemon } from './start-runtime';

const EXECUTABLE_APPEAR_TIMEOUT_MS = 60_000;

/** Each checks what was downloaded before it runs any of it. */
const INSTALLERS: Readonly<
  Record<InstallerSpec['kind'], (file: string, cancel: AbortSignal) => Promise<void>>
> = {
  'windows-installer': runWindowsInstaller,
  'macos-app-archive': installMacApp,
  'linux-script': runLinuxInstallScript,
};

let activeInstall: { readonly cancel: AbortController; readonly done: Promise<void> } | undefined;

/**
 * Has a runtime answer on this machine: one that runs, one that is installed, or a new one. A second
 * call joins the first.
 */
export function installOllamaRuntime(onProgress: ReportProgress): Promise<void> {
  // The later caller gets the same promise, but its own onProgress is not called.
  if (activeInstall) return activeInstall.done;
  const cancel = new AbortController();
  // The finally callback runs in a later microtask, even if the work ends at once, so it clears
  // the record after the next line has set it and not before.
  const done = installRuntime(onProgress, cancel.signal).finally(() => (activeInstall = undefined));
  activeInstall = { cancel, done };
  return done;
}

export function cancelRuntimeInstall(): boolean {
  // The record stays until the work has wound down, so a second cancel in the meantime also
  // answers true. The reason given here is the error that throwIfAborted raises.
  activeInstall?.cancel.abort(new Error(CANCELLED_MESSAGE));
  return activeInstall !== undefined;
}

async function installRuntime(tell: ReportProgress, cancel: AbortSignal): Promise<void> {
  try {
    tell({ status: 'checking', percent: null, message: 'Looking for a local Ollama engine…' });
    if ((await checkHealth(getLocalDaemonBaseUrl())).reachable) return tell(READY);
    const found = findOllamaExecutable();
    const executable = found ?? (await downloadAndInstall(tell, cancel));
    await startDaemon({ executable, justInstalled: !found, tell, cancel });
  } catch (error) {
    // The signal decides, not the kind of error, because an abort can surface as different errors
    // from a fetch, a stream or a timer.
    tell(
      cancel.aborted
        ? { status: 'cancelled', percent: null, message: CANCELLED_MESSAGE }
        : {
            status: 'error',
            percent: null,
            message: messageOf(error) || 'Ollama installation failed.',
          },
    );
    throw error;
  }
}

/** Answers where the new program is. */
async function downloadAndInstall(tell: ReportProgress, cancel: AbortSignal): Promise<string> {
  const { platform } = process;
  if (!isSupportedPlatform(platform)) {
    throw new Error(
      `Automatic Ollama installation is not supported on ${platform}. Use the official download page instead.`,
    );
  }
  const { url, extension, kind } = installerSpecFor(platform);
  const folder = await mkdtemp(join(tmpdir(), 'orvane-ollama-'));
  try {
    const file = join(folder, `ollama-installer${extension}`);
    await downloadInstaller(url, file, tell, cancel);
    tell({ status: 'installing', percent: 100, message: 'Installing Ollama…' });
    // A cancel that arrives just after the last byte must still keep the installer from running.
    cancel.throwIfAborted();
    await INSTALLERS[kind](file, cancel);
    return await waitForExecutable(cancel);
  } finally {
    await rm(folder, { recursive: true, force: true }).catch(() => {});
  }
}

async function waitForExecutable(cancel: AbortSignal): Promise<string> {
  const deadline = Date.now() + EXECUTABLE_APPEAR_TIMEOUT_MS;
  for (;;) {
    cancel.throwIfAborted();
    const executable = findOllamaExecutable();
    if (executable) return executable;
    if (Date.now() >= deadline) break;
    // An aborted wait is swallowed so that the top of the loop throws the cancel reason instead of
    // a bare AbortError.
    await delay(POLL_INTERVAL_MS, undefined, { signal: cancel }).catch(() => {});
  }
  throw new Error(
    'Ollama installer finished, but its executable was not found. Open the official download page to finish setup.',
  );
}

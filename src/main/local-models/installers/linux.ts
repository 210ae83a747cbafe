/*
 * Runs the downloaded install script on Linux once its contents, the presence of curl and a way to
 * administrator rights have been checked. Each check throws before anything is installed, and the
 * plan decides which command finally starts the script.
 */
import { readFile, stat } from 'node:fs/promises';

import { findOnPath } from '#node/toolchains/toolchain-path';

import { looksLikeOfficialInstallScript, planLinuxElevation } from '../linux-install';
import { askTool, runProcess } from './run-process';

const LOOKUP_LIMIT_MS = 5000;
const MOST_SCRIPT_BYTES = 1024 * 1024;

export async function runLinuxInstallScript(script: string, signal: AbortSignal): Promise<void> {
  // The size is checked first so that an oversized file is never read into memory.
  const isShort = (await stat(script)).size <= MOST_SCRIPT_BYTES;
  if (!isShort || !looksLikeOfficialInstallScript(await readFile(script, 'utf8'))) {
    throw new Error(
      'The downloaded Ollama install script did not look like the official one and was not run.',
    );
  }
  if (!findOnPath('curl')) {
    throw new Error(
      'Ollama\'s Linux installer needs "curl". Install it (for example "sudo apt install curl") and try again.',
    );
  }
  // With -n, sudo fails instead of waiting for a password, so exit code 0 means that none is
  // needed.
  const plan = planLinuxElevation({
    isRoot: process.getuid?.() === 0,
    hasPkexec: findOnPath('pkexec') !== undefined,
    hasFreeSudo: (await askTool('sudo', ['-n', 'true'], LOOKUP_LIMIT_MS)).exitCode === 0,
    hasGraphicalSession: Boolean(process.env['DISPLAY'] || process.env['WAYLAND_DISPLAY']),
    script,
  });
  if (plan.mode === 'unavailable') throw new Error(plan.reason);
  await runProcess(plan.command, plan.args, signal);
}

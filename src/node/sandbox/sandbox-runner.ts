/*
 * Chooses whether a project's commands run natively or in a docker or podman container, and runs
 * single command lines in such containers. resolveSandbox turns loose settings into a resolution
 * and looks for an engine only once an image is known. execContainerCommand does no detection of
 * its own: it acts on the mode, engine and image it is handed. Nothing is remembered between
 * calls.
 */
import { randomUUID } from 'node:crypto';
import { mkdirSync } from 'node:fs';

import { findOnPath } from '#node/toolchains/toolchain-path';
import {
  containerImageForAdapter,
  normaliseSandboxEngine,
  normaliseSandboxMode,
  sandboxUnavailableBlock,
  type SandboxEngine,
  type SandboxResolution,
} from '#shared/toolchains/sandbox';

import {
  buildContainerArgs,
  containerEnvironment,
  containerFolders,
  type ContainerCommand,
} from './container-arguments';
import { runProcess, type ProcessResult, type ProcessRun } from './run-process';

const ENGINES = ['docker', 'podman'] as const;
const ENGINE_CHECK_MS = 15_000;
const MAX_NOTE_CHARS = 300;

export interface SandboxOptions {
  readonly mode?: unknown;
  readonly engine?: unknown;
  readonly image?: string | null;
}

/**
 * Decides where the commands of a project run, by the name of its adapter or framework. It asks the
 * engines anew each time.
 */
export async function resolveSandbox(
  adapterName: string,
  options: SandboxOptions,
): Promise<SandboxResolution> {
  const requestedMode = normaliseSandboxMode(options.mode);
  if (requestedMode === 'native') return { info: { mode: 'native', requestedMode } };
  const image = containerImageForAdapter(adapterName, options.image);
  // Without an image no engine is asked, so the reason names the missing image even where no
  // engine is installed either.
  const found = image
    ? await detectContainerEngine(normaliseSandboxEngine(options.engine))
    : { reason: NO_IMAGE[requestedMode] };
  if ('engine' in found) {
    return { info: { mode: 'container', requestedMode, engine: found.engine, image } };
  }
  const { reason } = found;
  // Only "auto" may fall back to the host. An explicit wish for a container keeps that mode,
  // without an engine and with a block, and execContainerCommand refuses a sandbox that lacks an
  // engine.
  return requestedMode === 'auto'
    ? { info: { mode: 'native', requestedMode, fallbackReason: reason } }
    : {
        info: { mode: 'container', requestedMode, image: image ?? options.image ?? undefined },
        blocked: sandboxUnavailableBlock(reason),
      };
}

const NO_IMAGE = {
  auto: 'No compatible sandbox image for this project type.',
  container: 'No compatible container image is configured for this project type.',
};

/** The first engine that works, or why none does. */
export async function detectContainerEngine(
  preference: SandboxEngine,
): Promise<{ readonly engine: 'docker' | 'podman' } | { readonly reason: string }> {
  const notes: string[] = [];
  // With "auto", docker is tried before podman; a named engine is tried alone.
  for (const engine of preference === 'auto' ? ENGINES : [preference]) {
    if (!findOnPath(engine)) {
      notes.push(`${engine} command not found`);
      continue;
    }
    // Finding the command is not enough: docker's client, for one, can be installed while its
    // daemon is down, and then this call fails.
    const { ok, output } = await runProcess([engine, 'version'], {
      cwd: process.cwd(),
      timeoutMs: ENGINE_CHECK_MS,
    });
    if (ok) return { engine };
    const note = output.slice(-MAX_NOTE_CHARS) || 'version check failed';
    notes.push(`${engine} is installed but not ready: ${note}`);
  }
  return { reason: notes.join('; ') };
}

/** Runs a command line in a container of its own, which ends with the command and with the caller. */
export async function execContainerCommand(
  run: ContainerCommand & Omit<ProcessRun, 'cwd' | 'env'>,
): Promise<ProcessResult> {
  const { workspaceDir: cwd, storageDir, sandbox, progress, timeoutMs, signal } = run;
  const { mode, engine, image } = sandbox;
  if (mode !== 'container' || !engine) {
    return { ok: false, output: 'Container sandbox is not available.' };
  }
  // A fresh name for each run lets the kill below hit this container and no other.
  const name = `orvane-${randomUUID()}`;
  const args = buildContainerArgs(run, name);
  // The engine would make them for its own user.
  for (const [folder] of containerFolders(storageDir)) mkdirSync(folder, { recursive: true });
  progress?.(`Sandbox: ${engine} run ${image}`);
  const env = containerEnvironment(run);
  const result = await runProcess([engine, ...args], { cwd, timeoutMs, env, progress, signal });
  // Ending the client leaves the container alone.
  if (result.exitCode === undefined) {
    // The kill gets neither the caller's signal, which may have fired already, nor the caller's
    // time limit. Its own outcome is dropped, so the caller still sees the result of the command.
    await runProcess([engine, 'kill', name], { cwd, timeoutMs: ENGINE_CHECK_MS });
  }
  return result;
}

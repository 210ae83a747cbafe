/*
 * Runs a shell command for the agent, in a container or directly on the host, and answers with its
 * text, closed by an exit code. The caller makes one resolver and hands it to its calls of
 * runCommand, so that the first command settles the place for those after it. Around the run the
 * command is shown to whoever watches: its start, its output and its end, even when the run
 * throws. The exit code travels inside the text and is read back from there.
 */
import { execContainerCommand, resolveSandbox } from '#node/sandbox/sandbox-runner';
import { messageOf } from '#shared/errors';
import type { SandboxResolution } from '#shared/toolchains/sandbox';
import { WORKER_OPS } from '#shared/worker-calls/operations';
import type { StepContext } from '#shared/workflow/step-context';

import { buildStorage } from '../../../toolchains/build-storage';
import { chooseSandbox } from '../../../toolchains/sandbox-choice';
import { workerPool } from '../../../workers/worker-pool';
import { logAgent } from '../../log-agent';
import { commandOutputForAgent } from './command-output';
import { runCommandNative, type CheckOptions, type OutputListener } from './native-command';
import { showCommand } from './shown-command';

export const CMD_TIMEOUT_MS = 5 * 60_000;
/** What the quality gates give the command that restores a project's dependencies. */
export const DEPENDENCY_RESTORE_TIMEOUT_MS = 20 * 60_000;

export type SandboxResolver = () => Promise<SandboxResolution>;

/** Decides where commands run when the first one does, and keeps to it. */
export function createLazySandboxResolver(context: StepContext): SandboxResolver {
  // Read when the resolver is made, not at the first command: a summary that is put into the bag
  // later goes unnoticed.
  const framework = context.bag.repositorySummary?.['framework'];
  let resolution: Promise<SandboxResolution> | undefined;
  const resolve = async () => {
    const choice = chooseSandbox(context.settings);
    // Detecting the adapter costs a call to a worker, so it happens only for a container without a
    // chosen image whose framework is unknown.
    const name =
      typeof framework === 'string'
        ? framework
        : choice.mode === 'container' && !choice.image
          ? await adapterOf(context.workspaceDir)
          : 'generic';
    const resolved = await resolveSandbox(name, choice);
    const { mode, engine, image, fallbackReason } = resolved.info;
    if (mode === 'container') {
      const where = `inside a ${engine} sandbox (${image})`;
      logAgent(context, 'status', `Agent shell commands will run ${where}.`);
    } else if (fallbackReason) {
      const why = `sandbox unavailable: ${fallbackReason}`;
      logAgent(context, 'status', `Agent shell commands will run directly on the host (${why}).`);
    }
    return resolved;
  };
  // The promise is kept and not its result, so commands that start together share one decision. A
  // rejection is kept as well: later calls fail the same way.
  return () => (resolution ??= resolve());
}

/** What the folder holds is built with, where the run has not looked yet. */
async function adapterOf(workspaceDir: string): Promise<string> {
  const { adapter } = await workerPool.call('build', WORKER_OPS.build.detectAdapter, {
    workspaceDir,
  });
  return adapter;
}

/**
 * Runs a command to its end, and shows it meanwhile. The answer is what it wrote, with "[exit 0]" or
 * another code at the end.
 */
export async function runCommand(
  command: string,
  cwd: string,
  context: StepContext,
  resolveSandboxOnce: SandboxResolver,
  timeoutMs = CMD_TIMEOUT_MS,
  check?: CheckOptions,
): Promise<string> {
  const shown = showCommand(context, 'cmd', command);
  try {
    const text = await runCommandWithin(
      command,
      cwd,
      context,
      resolveSandboxOnce,
      timeoutMs,
      shown.output,
      check,
    );
    shown.end(exitCodeIn(text) ?? 0);
    return text;
  } catch (error) {
    // A run that throws has no exit line, so watchers get the message and code 1 before the error
    // goes on.
    shown.output(`\n${messageOf(error)}\n`);
    shown.end(1);
    throw error;
  }
}

/** The code at the end of a command's text. */
export function exitCodeIn(text: string): number | undefined {
  // Only a code at the very end counts: for "[exit 3]\n[exit 0]" the answer is 0, whatever the
  // command itself printed before.
  const code = /\[exit (-?\d+)\]\s*$/.exec(text)?.[1];
  return code === undefined ? undefined : Number(code);
}

async function runCommandWithin(
  command: string,
  cwd: string,
  context: StepContext,
  resolveSandboxOnce: SandboxResolver,
  timeoutMs: number,
  onOutput: OutputListener,
  check?: CheckOptions,
): Promise<string> {
  const { info: sandbox, blocked } = await resolveSandboxOnce();
  // Must come before the check of the mode, or a command that requires the sandbox could reach the
  // host.
  if (blocked) {
    throw new Error(
      `run_command requires the container sandbox, but it is unavailable: ${blocked.summary}`,
    );
  }
  if (sandbox.mode !== 'container' || !sandbox.engine || !sandbox.image) {
    return runCommandNative(command, cwd, context, timeoutMs, onOutput, check);
  }
  const { memory, cpus } = chooseSandbox(context.settings);
  // The command works in cwd, but the storage belongs to the workspace of the run.
  const { ok, output, exitCode } = await execContainerCommand({
    workspaceDir: cwd,
    storageDir: await buildStorage(context.workspaceDir),
    command,
    env: check?.env,
    timeoutMs,
    sandbox,
    resources: { memory, cpus },
    signal: context.signal,
  });
  // Here the output arrives in one piece after the end, while a native command passes it on as it
  // is written.
  onOutput(output);
  // A failure with code 0 or none becomes 1, so that it cannot read as success.
  return `${commandOutputForAgent(output)}\n[exit ${ok ? 0 : exitCode || 1}]`;
}

/*
 * Runs a project's steps one after another, in a container or with the tools of this machine, and
 * gathers an outcome for each step it reaches. The sandbox is settled first, because the search
 * for tools and the Python folder matter only in native mode. The folders found there are then
 * handed to both the tool check and the command. A failed run comes back as a result with the
 * outcomes so far, while a cancelled signal is thrown between steps.
 */
import { join } from 'node:path';

import { execContainerCommand, resolveSandbox } from '#node/sandbox/sandbox-runner';
import { findOnPath, nativeEnvironment, pathVariable } from '#node/toolchains/toolchain-path';
import { endWithFailures } from '#shared/text/failed-tests';
import {
  commandTool,
  prerequisiteForTool,
  prerequisiteFromOutput,
  renderPrerequisite,
} from '#shared/toolchains/prerequisites';
import type {
  BuildStepOutcome,
  BuildVerifyRequest,
  BuildVerifyResult,
  PrerequisiteBlock,
  SandboxInfo,
} from '#shared/worker-calls/build';

import type { CallContext } from '../runtime/run-worker';
import { type AdapterStep, INSTALL_STEP, selectAdapter } from './adapters';
import { commandAvailable, execCommand } from './native-command';
import { preparePython } from './python-environment';

/**
 * Ten minutes for each command, not for the whole run.
 */
const STEP_TIMEOUT_MS = 600_000;
/** The caller gives up on a worker that is silent for as long as a command may take. */
const SIGN_OF_LIFE_MS = 60_000;
/**
 * Counted from the end of the output: of 10,000 characters, the first 2,000 are dropped.
 */
const MAX_STEP_OUTPUT = 8000;
const MAX_ERROR_OUTPUT = 4000;

/** Installs, checks, builds and tests a project. The first required command that fails ends it. */
export async function verifyBuild(
  request: BuildVerifyRequest,
  context: CallContext,
): Promise<BuildVerifyResult> {
  const { progress, signal } = context;
  // Needed even when custom commands replace its steps: its name still goes into the choice of the
  // sandbox and the Python check below.
  const adapter = selectAdapter(request.framework, request.workspaceDir);
  const custom = customSteps(request);
  // Custom commands replace the whole list, the install step included, so an install override has
  // no effect beside them.
  const steps = custom.length > 0 ? custom : withInstall(adapter.steps, request, progress);
  const name = custom.length > 0 ? 'custom' : adapter.name;

  // The mode that comes back may differ from the requested one, so everything below goes by
  // `sandbox.mode`.
  const { info: sandbox, blocked } = await resolveSandbox(adapter.name, {
    mode: request.sandboxMode,
    engine: request.sandboxEngine,
    image: request.sandboxImage,
  });
  // `stop` hands out this same array, so an outcome must be pushed before `stop` is called to be
  // part of the result.
  const outcomes: BuildStepOutcome[] = [];
  const stop = (error: string, block?: PrerequisiteBlock): BuildVerifyResult => ({
    ok: false,
    adapter: name,
    steps: outcomes,
    errors: [error],
    sandbox,
    ...(block && { blocked: block }),
  });
  if (blocked) return stop(renderPrerequisite(blocked), blocked);

  progress(describeSandbox(sandbox));
  let toolchainPaths = request.toolchainPaths ?? [];
  if (sandbox.mode === 'native') {
    const node = findOnPath('node', nativeEnvironment(request.env, toolchainPaths));
    progress(`Toolchain: node ${node ? `resolved at ${node}` : 'NOT found on resolved PATH'}`);
    // Custom commands can call Python in a project whose adapter is another one, so the commands
    // are looked at as well as the adapter.
    const isPython = steps.some(({ command }) => PYTHON.test(commandTool(command)));
    if (isPython || adapter.name === 'Python') {
      const { folder, blocked: withoutPip } = await preparePython(request, signal);
      if (withoutPip) return stop(renderPrerequisite(withoutPip), withoutPip);
      // The new folder comes first in the list, ahead of those that the request names.
      if (folder) toolchainPaths = [folder, ...toolchainPaths];
    }
  }
  if (custom.length > 0) {
    progress(`Using custom commands: ${custom.map(({ command }) => command).join(' && ')}`);
  }

  for (const step of steps) {
    signal.throwIfAborted();
    progress(`Running ${step.name}...`);
    // In a container the tools of this machine say nothing about the command, so the check is
    // skipped there.
    const missing =
      sandbox.mode === 'native' && missingTool(step, request, toolchainPaths, progress);
    if (missing) {
      const output = renderPrerequisite(missing);
      // The command was never started, hence no duration. The guide stands in for its output.
      outcomes.push({ name: step.name, ok: false, output, durationMs: 0 });
      return stop(output, missing);
    }
    const startedAt = Date.now();
    const { ok, output } = await runStep(step, request, toolchainPaths, sandbox, context);
    const durationMs = Date.now() - startedAt;
    outcomes.push({ name: step.name, ok, output: output.slice(-MAX_STEP_OUTPUT), durationMs });
    if (ok) continue;
    // The outcome stays in the list with `ok: false`, so a result that is `ok` as a whole can
    // still hold a failed step.
    if (step.optional) {
      progress(`${step.name} failed. The build goes on without it.`);
      continue;
    }
    // Looks through the full output, not the shortened one in the outcome, since the telling line
    // may stand near the start.
    const block = prerequisiteFromOutput(output, process.platform);
    return block
      ? stop(renderPrerequisite(block), block)
      : stop(`[${step.name}] ${endWithFailures(output, MAX_ERROR_OUTPUT)}`);
  }
  return { ok: true, adapter: name, steps: outcomes, errors: [], sandbox };
}

/**
 * Matches python, python3, pip and pip3 as whole names. Because of the anchors, "python3.12" does
 * not match.
 */
const PYTHON = /^(?:python|pip)3?$/;

/**
 * Build comes before Test, and a command that is absent or empty drops out: with only a test
 * command, the list is one step. The name "Test" counts, because `runStep` sets `CI` by it.
 */
function customSteps({ buildCommand, testCommand }: BuildVerifyRequest): AdapterStep[] {
  const given = [
    { name: 'Build', command: buildCommand ?? '' },
    { name: 'Test', command: testCommand ?? '' },
  ];
  return given.filter(({ command }) => command);
}

/** The steps, with the caller's way to install the dependencies where there is such a step. */
function withInstall(
  steps: readonly AdapterStep[],
  { overrideInstall: command }: BuildVerifyRequest,
  progress: CallContext['progress'],
): readonly AdapterStep[] {
  // Without an install step the index is -1, `steps[-1]` is undefined, and the list goes back
  // unchanged.
  const index = steps.findIndex(({ name }) => name === INSTALL_STEP);
  const install = steps[index];
  if (!command || !install) return steps;
  progress(`Install override: ${command}`);
  // `with` makes a new list and leaves the adapter's own as it was. The other properties of the
  // step are kept.
  return steps.with(index, { ...install, command });
}

function describeSandbox({ mode, engine, image, fallbackReason }: SandboxInfo): string {
  if (mode === 'container') return `Orvane Sandbox: using ${engine} image ${image}`;
  const why = fallbackReason ? ` (${fallbackReason})` : '.';
  return `Orvane Sandbox: using native toolchains${why}`;
}

/** The guide for the tool of a command that this machine does not have. */
function missingTool(
  { command }: AdapterStep,
  { env }: BuildVerifyRequest,
  toolchainPaths: readonly string[],
  progress: CallContext['progress'],
): PrerequisiteBlock | undefined {
  const tool = commandTool(command);
  const block = prerequisiteForTool(tool, `Command: ${command}`, process.platform);
  // A tool without a guide is let through even if it may be absent. The step then runs, and its
  // own output tells what went wrong.
  if (!block || commandAvailable(tool, env, toolchainPaths)) return undefined;
  const environment = nativeEnvironment(env, toolchainPaths);
  // The key is looked up because its spelling differs: Windows often writes `Path`.
  const path = environment[pathVariable(environment)];
  progress(`Toolchain check failed: "${tool}" not found. Resolved PATH was: ${path}`);
  return block;
}

async function runStep(
  { name, command }: AdapterStep,
  request: BuildVerifyRequest,
  toolchainPaths: readonly string[],
  sandbox: SandboxInfo,
  { progress, signal }: CallContext,
): Promise<{ ok: boolean; output: string }> {
  const startedAt = Date.now();
  const timer = setInterval(() => {
    const minutes = Math.round((Date.now() - startedAt) / 60_000);
    progress(`${name} is still running after ${minutes} min.`);
  }, SIGN_OF_LIFE_MS);
  const { workspaceDir, storageDir, env, sandboxMemory: memory, sandboxCpus: cpus } = request;
  // The caller's variables are spread last, so a `CI` of their own wins over the one set here.
  const common = {
    command,
    // Some test runners would wait for changes otherwise.
    env: name === 'Test' ? { CI: 'true', ...env } : env,
    signal,
    timeoutMs: STEP_TIMEOUT_MS,
  };
  try {
    // The `await` is needed: if the bare promise were returned, `finally` would stop the timer at
    // once and a long command would give no sign of life.
    return sandbox.mode === 'container'
      ? await execContainerCommand({
          ...common,
          workspaceDir,
          storageDir,
          sandbox,
          progress,
          resources: { memory, cpus },
        })
      : await execCommand({
          ...common,
          // What Python compiles is not to stand among the changes of the user's repository.
          env: { PYTHONPYCACHEPREFIX: join(storageDir, 'python-cache'), ...common.env },
          cwd: workspaceDir,
          toolchainPaths,
        });
  } finally {
    clearInterval(timer);
  }
}

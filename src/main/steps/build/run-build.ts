import { normaliseSandboxEngine, normaliseSandboxMode } from '#shared/toolchains/sandbox';
import type { BuildVerifyRequest, BuildVerifyResult } from '#shared/worker-calls/build';
import { WORKER_OPS } from '#shared/worker-calls/operations';
import type { StepContext } from '#shared/workflow/step-context';

import { buildStorage } from '../../toolchains/build-storage';
import { installedToolchains } from '../../toolchains/installed-toolchains';
import { chooseSandbox } from '../../toolchains/sandbox-choice';
import { workerPool } from '../../workers/worker-pool';

/** The worker may be silent for so long. */
const SILENCE_LIMIT_MS = 600_000;

/** What a step says about its builds. The user's settings decide the rest. */
export type BuildRunOptions = Omit<BuildVerifyRequest, 'workspaceDir' | 'storageDir' | 'framework'>;

/** These prove nothing about the code. */
const PREPARING_STEPS = ['No-op', 'Dependency Validation', 'Test Runner'];

/** Whether something was built or tested. Not every folder holds what Orvane knows how to check. */
export const hasChecked = ({ steps }: BuildVerifyResult): boolean =>
  steps.some(({ name, ok }) => ok && !PREPARING_STEPS.includes(name));

/** Builds and tests the workspace once. A build that fails is a result; it is also the run's latest. */
export async function runBuild(
  { workspaceDir, bag, log, signal }: StepContext,
  { toolchainPaths = [], ...options }: BuildRunOptions,
): Promise<BuildVerifyResult> {
  const sandbox = chooseSandbox({
    buildSandboxMode: normaliseSandboxMode(options.sandboxMode),
    buildSandboxEngine: normaliseSandboxEngine(options.sandboxEngine),
    buildSandboxImage: options.sandboxImage,
    buildSandboxMemory: options.sandboxMemory,
    buildSandboxCpus: options.sandboxCpus,
  });
  const framework = bag.repositorySummary?.['framework'];
  const request: BuildVerifyRequest = {
    ...options,
    workspaceDir,
    storageDir: await buildStorage(workspaceDir),
    // A repository that was empty when it was cloned may hold a project by now.
    framework: typeof framework === 'string' && framework !== 'Unknown' ? framework : undefined,
    toolchainPaths: [...toolchainPaths, ...installedToolchains()],
    sandboxMode: sandbox.mode,
    sandboxEngine: sandbox.engine,
    sandboxImage: sandbox.image,
    sandboxMemory: sandbox.memory,
    sandboxCpus: sandbox.cpus,
  };
  const result = await workerPool.call('build', WORKER_OPS.build.verify, request, {
    timeoutMs: SILENCE_LIMIT_MS,
    signal,
    onProgress: (message) => log.info(message),
  });
  bag.buildResult = { ...result, checked: !result.ok || hasChecked(result) };
  return result;
}

import type { BuildVerifyRequest, BuildVerifyResult } from '#shared/worker-calls/build';
import { WORKER_OPS } from '#shared/worker-calls/operations';
import type { StepContext } from '#shared/workflow/step-context';

import { buildStorage } from '../../toolchains/build-storage';
import { installedToolchains } from '../../toolchains/installed-toolchains';
import { workerPool } from '../../workers/worker-pool';

/** The worker may be silent for so long. */
const SILENCE_LIMIT_MS = 600_000;

/** What a step says about its builds. The run's settings decide the rest. */
export type BuildRunOptions = Omit<BuildVerifyRequest, 'workspaceDir' | 'storageDir' | 'framework'>;

/** Builds and tests the workspace once. A build that fails is a result; it is also the run's latest. */
export async function runBuild(
  { workspaceDir, bag, settings, log, signal }: StepContext,
  { toolchainPaths = [], ...options }: BuildRunOptions,
): Promise<BuildVerifyResult> {
  const framework = bag.repositorySummary?.['framework'];
  const request: BuildVerifyRequest = {
    ...options,
    workspaceDir,
    storageDir: await buildStorage(workspaceDir),
    // A repository that was empty when it was cloned may hold a project by now.
    framework: typeof framework === 'string' && framework !== 'Unknown' ? framework : undefined,
    toolchainPaths: [...toolchainPaths, ...installedToolchains()],
    sandboxMode: options.sandboxMode ?? settings.buildSandboxMode,
    sandboxEngine: options.sandboxEngine ?? settings.buildSandboxEngine,
    sandboxImage: options.sandboxImage ?? settings.buildSandboxImage ?? undefined,
    sandboxMemory: options.sandboxMemory ?? settings.buildSandboxMemory ?? undefined,
    sandboxCpus: options.sandboxCpus ?? settings.buildSandboxCpus ?? undefined,
  };
  const result = await workerPool.call('build', WORKER_OPS.build.verify, request, {
    timeoutMs: SILENCE_LIMIT_MS,
    signal,
    onProgress: (message) => log.info(message),
  });
  bag.buildResult = { ...result };
  return result;
}

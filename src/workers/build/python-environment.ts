import { createHash } from 'node:crypto';
import { existsSync } from 'node:fs';
import { join } from 'node:path';

import { findOnPath, nativeEnvironment } from '#node/toolchains/toolchain-path';
import { prerequisiteForTool } from '#shared/toolchains/prerequisites';
import type { BuildVerifyRequest, PrerequisiteBlock } from '#shared/worker-calls/build';

import { execCommand } from './native-command';

const TIMEOUT_MS = 120_000;

/** Fails for a Python of the system, which lets pip install nothing into it. */
const PROBE = `python -c "import os, sys, sysconfig; sys.exit(sys.prefix == sys.base_prefix and os.path.exists(os.path.join(sysconfig.get_path('stdlib'), 'EXTERNALLY-MANAGED')))"`;

/**
 * Many machines have only "python3" and "pip3", and a Python that lets nobody install into it.
 * Builds then get a virtual environment, where "python" and "pip" work as they expect. Answers the
 * folder of its programs, or nothing where builds do without.
 */
export async function preparePython(
  { workspaceDir: cwd, storageDir, env, toolchainPaths }: BuildVerifyRequest,
  signal: AbortSignal,
): Promise<{ readonly folder?: string; readonly blocked?: PrerequisiteBlock }> {
  if (process.platform === 'win32') return {};
  const environment = nativeEnvironment(env, toolchainPaths);
  const python = findOnPath('python3', environment);
  if (!python) return {};
  const run = (command: string) =>
    execCommand({ command, cwd, env, toolchainPaths, signal, timeoutMs: TIMEOUT_MS });

  const isComplete = ['python', 'pip'].every((tool) => findOnPath(tool, environment));
  if (isComplete && (await run(PROBE)).ok) return {};

  const key = createHash('sha256').update(python).digest('hex').slice(0, 12);
  const virtual = join(storageDir, `python-${key}`);
  const folder = join(virtual, 'bin');
  if (existsSync(join(folder, 'pip')) && existsSync(join(folder, 'python'))) return { folder };
  const made = await run(`python3 -m venv --clear --system-site-packages ${quote(virtual)}`);
  if (made.ok) return { folder };
  signal.throwIfAborted();
  return { blocked: withoutVenv(made.output) };
}

const quote = (path: string): string => `'${path.replaceAll("'", `'\\''`)}'`;

function withoutVenv(output: string): PrerequisiteBlock | undefined {
  const block = prerequisiteForTool('pip', output.slice(0, 1000), process.platform);
  const step = 'On Debian and Ubuntu, install the package python3-venv too.';
  return block && { ...block, installSteps: [...block.installSteps, step] };
}

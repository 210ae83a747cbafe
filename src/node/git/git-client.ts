import { createRequire } from 'node:module';

import type { SimpleGit, SimpleGitFactory, SimpleGitOptions } from 'simple-git';

import type { GitCredentials } from '#shared/worker-calls/git';

import { childEnv, gitAuthEnv } from './git-environment';

const require = createRequire(import.meta.url);

const DEFAULT_BLOCK_TIMEOUT_MS = 300_000;

export interface GitOptions {
  /** Tells what counts as a failure, where a complaint on the error output is not enough. */
  readonly errors?: SimpleGitOptions['errors'];
  /** Variables beside those of this process. */
  readonly env?: Readonly<Record<string, string>>;
}

/**
 * Git in one folder. It runs one command at a time and ends one that stays silent for
 * `blockTimeoutMs`. Credentials travel in the environment, never in an address, a command line or
 * a repository: report the failure of a command that has them through `sanitizeGitError`.
 */
export function createGit(
  baseDir: string,
  blockTimeoutMs = DEFAULT_BLOCK_TIMEOUT_MS,
  credentials?: GitCredentials,
  options: GitOptions = {},
): SimpleGit {
  // Loads with the first client, so that a start does not pay for it.
  const { simpleGit }: { simpleGit: SimpleGitFactory } = require('simple-git');
  const env = {
    // What git starts for the network outlives a git that was ended. This makes it give up too.
    GIT_HTTP_LOW_SPEED_LIMIT: '1',
    GIT_HTTP_LOW_SPEED_TIME: String(Math.ceil(blockTimeoutMs / 1000)),
    ...childEnv(),
    ...gitAuthEnv(credentials),
    ...options.env,
  };
  return simpleGit({
    baseDir,
    maxConcurrentProcesses: 1,
    timeout: { block: blockTimeoutMs },
    errors: options.errors,
    // The end of the output can arrive after the end of git. A program that git left behind may
    // keep the output open.
    completion: { onClose: true, onExit: 1000 },
    // The library keeps back what could make git run programs. This environment is the user's own.
    allowEnvironment: Object.keys(env),
    allowConfig: configuredKeys(env),
    unsafe: { allowUnsafeConfigEnvCount: true },
  }).env(env);
}

/** The settings that an environment gives to git. */
function configuredKeys(env: NodeJS.ProcessEnv): string[] {
  return Object.entries(env)
    .filter(([name]) => name.startsWith('GIT_CONFIG_KEY_'))
    .map(([, key]) => key ?? '');
}

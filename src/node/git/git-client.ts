import { createRequire } from 'node:module';

import type { SimpleGit, SimpleGitFactory } from 'simple-git';

import {
  childEnv,
  gitAuthEnv,
  type GitSetting,
  gitSettingsEnv,
  type ServerLogin,
} from './git-environment';
import { lastLine, readFailure } from './git-output';
import { GitProcesses } from './git-processes';

const require = createRequire(import.meta.url);

const DEFAULT_BLOCK_TIMEOUT_MS = 300_000;

/** A folder's own settings may name a program here, which "git status" would run. */
const NO_MONITOR: GitSetting = ['core.fsmonitor', 'false'];
/** The same for the address of a remote, which can be a command: "ext::sh -c …". */
const NO_COMMANDS: GitSetting = ['protocol.ext.allow', 'never'];
/** Git would send a login on to wherever it is sent itself. */
const NO_REDIRECTS: GitSetting = ['http.followRedirects', 'false'];

/** Windows takes 260 characters otherwise, and the folder of a task has many of them. */
const LONG_PATHS: GitSetting = ['core.longpaths', 'true'];

/** A setting of a repository for Orvane itself. */
export const SOURCE_SETTING = 'orvane.source';

export interface GitOptions {
  /** Variables beside those of this process. */
  readonly env?: Readonly<Record<string, string>>;
  /** Settings that hold for these commands alone, whatever the repository says. */
  readonly settings?: readonly GitSetting[];
  /** Ends the command that runs, and keeps others from starting. */
  readonly signal?: AbortSignal;
  /** Hears how far a command is that was given "--progress". */
  readonly onProgress?: (line: string) => void;
}

/**
 * Git in one folder. It runs one command at a time and ends one that stays silent for
 * `blockTimeoutMs`: give "--progress" to whatever takes long. A command that ends with a code other
 * than 0 fails with git's own words. A login travels in the environment, never in an address, a
 * command line or a repository: `reachRemote` gives it where it belongs.
 */
export function createGit(
  baseDir: string,
  blockTimeoutMs = DEFAULT_BLOCK_TIMEOUT_MS,
  login?: ServerLogin,
  { env: more, settings = [], signal, onProgress }: GitOptions = {},
): SimpleGit {
  // Loads with the first client, so that a start does not pay for it.
  const { simpleGit }: { simpleGit: SimpleGitFactory } = require('simple-git');
  const env: NodeJS.ProcessEnv = {
    // What git starts for the network outlives a git that somebody killed. This makes it give up too.
    GIT_HTTP_LOW_SPEED_LIMIT: '1',
    GIT_HTTP_LOW_SPEED_TIME: String(Math.ceil(blockTimeoutMs / 1000)),
    ...childEnv(),
    ...more,
  };
  const own = [NO_MONITOR, NO_COMMANDS, LONG_PATHS, ...(login ? [NO_REDIRECTS] : []), ...settings];
  Object.assign(env, gitSettingsEnv(own, env));
  Object.assign(env, gitAuthEnv(login, env));
  const processes = new GitProcesses(blockTimeoutMs, signal);
  return simpleGit({
    baseDir,
    maxConcurrentProcesses: 1,
    abort: processes.refusal,
    errors(error, { exitCode, stdOut, stdErr }) {
      if (processes.ended) return processes.ended;
      if (exitCode)
        return Buffer.from(readFailure(Buffer.concat([...stdOut, ...stdErr]).toString()));
      // A signal ended it.
      return error ?? (exitCode === null ? new Error('Git was ended before it was done.') : error);
    },
    // The end of the output can arrive after the end of git. A program that git left behind may
    // keep the output open.
    completion: { onClose: true, onExit: 1000 },
    // The library keeps back what could make git run programs. This environment is the user's own.
    allowEnvironment: Object.keys(env),
    allowConfig: [...configuredKeys(env), SOURCE_SETTING],
    unsafe: { allowUnsafeConfigEnvCount: true },
  })
    .env(env)
    .outputHandler((_command, _output, messages) => {
      processes.follow();
      if (!onProgress) return;
      messages.on('data', (chunk: Buffer) => {
        const line = lastLine(chunk.toString());
        if (line) onProgress(line);
      });
    });
}

/** The settings that an environment gives to git. */
function configuredKeys(env: NodeJS.ProcessEnv): string[] {
  return Object.entries(env)
    .filter(([name]) => name.startsWith('GIT_CONFIG_KEY_'))
    .map(([, key]) => key ?? '');
}

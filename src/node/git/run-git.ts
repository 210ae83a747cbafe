import { execFile } from 'node:child_process';

import { trackChildProcess } from '../processes/process-trees';
import { childEnv, type GitSetting, gitSettingsEnv } from './git-environment';
import { readFailure } from './git-output';
import { NO_HOOKS } from './read-repository';
import { onlyHere } from './repository';

interface GitRun {
  readonly env?: Readonly<Record<string, string>>;
  /** What git reads, for the commands that take their names from there. */
  readonly input?: string;
}

const MOST_OUTPUT = 1_000_000_000;
const TIMEOUT_MS = 10 * 60_000;

/** Nothing that a repository names may run, and every file counts byte for byte. */
const SETTINGS: readonly GitSetting[] = [
  NO_HOOKS,
  ['core.fsmonitor', 'false'],
  ['core.autocrlf', 'false'],
  ['core.longpaths', 'true'],
  ['core.looseCompression', '1'],
];

/** One command of git's inner workings, and what it writes. It runs no program and no hook. */
export function runGit(
  folder: string,
  args: readonly string[],
  { env = {}, input = '' }: GitRun = {},
): Promise<string> {
  const all = { ...childEnv(), ...onlyHere(folder), GIT_OPTIONAL_LOCKS: '0', ...env };
  const { promise, resolve, reject } = Promise.withResolvers<string>();
  const child = execFile(
    'git',
    args,
    {
      cwd: folder,
      env: { ...all, ...gitSettingsEnv(SETTINGS, all) },
      maxBuffer: MOST_OUTPUT,
      timeout: TIMEOUT_MS,
      windowsHide: true,
    },
    (error, output, messages) => {
      if (error) reject(new Error(readFailure(messages || error.message), { cause: error }));
      else resolve(output);
    },
  );
  trackChildProcess(child, 'git snapshot');
  // It may end before it has read everything: its failure says why.
  child.stdin?.on('error', () => {}).end(input);
  return promise;
}

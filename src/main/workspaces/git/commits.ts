import { writeFile } from 'node:fs/promises';
import { join } from 'node:path';

import type { SimpleGit } from 'simple-git';

import { commitStaged, setAuthor, succeeds } from '#node/git/repository';
import { AGENT_AUTHOR } from '#shared/workflow/agent-author';

/** What a new repository leaves out: secrets, and what tools make or fetch. */
const IGNORED = [
  'node_modules/',
  'dist/',
  'build/',
  '.next/',
  'out/',
  '.cache/',
  '*.log',
  // It holds passwords and keys, and a push would publish them.
  '.env',
];

/** Makes a folder a repository. An ignore file of the user stays as it is. */
export async function initRepository(git: SimpleGit, folder: string): Promise<void> {
  await git.raw('init');
  const lines = IGNORED.map((line) => `${line}\n`).join('');
  await writeFile(join(folder, '.gitignore'), lines, { flag: 'wx' }).catch((error: unknown) => {
    if (!isTaken(error)) throw error;
  });
}

const isTaken = (error: unknown): boolean => Object(error).code === 'EEXIST';

/** Commits what is staged and answers the new commit. `how` are further options of git. */
export async function commit(git: SimpleGit, message: string, ...how: string[]): Promise<string> {
  await ensureAuthor(git);
  return commitStaged(git, message, ...how);
}

/** Git commits nothing without a name. Where the user has none, the agent signs. */
async function ensureAuthor(git: SimpleGit): Promise<void> {
  const name = await git.raw('config', 'user.name').catch(() => '');
  if (!name.trim()) await succeeds(setAuthor(git, AGENT_AUTHOR));
}

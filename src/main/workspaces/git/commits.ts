import { writeFile } from 'node:fs/promises';
import { join } from 'node:path';

import type { SimpleGit } from 'simple-git';

import type { GitSetting } from '#node/git/git-environment';
import { openRepository, succeeds } from '#node/git/repository';
import { AGENT_AUTHOR } from '#shared/workflow/agent-author';

/** What a new repository leaves out: secrets, and what tools make or fetch. */
const IGNORED = [
  'node_modules/',
  'dist/',
  'build/',
  '.next/',
  'out/',
  // There, they are code.
  '!src/**/dist/',
  '!src/**/build/',
  '!src/**/out/',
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

/**
 * Git commits nothing without a name. Where the user has none, the agent signs, for one command only:
 * what the user commits in a terminal later is theirs.
 */
export async function standInAuthor(folder: string): Promise<GitSetting[]> {
  const git = openRepository(folder);
  const { name, email } = AGENT_AUTHOR;
  const found = await git
    .raw('config', '--show-scope', '--get-regexp', String.raw`^user\.(name|email)$`)
    .catch(() => '');
  let names = found.split('\n').filter((line) => line.includes('\tuser.name '));
  // Earlier versions wrote the agent's name into the repository.
  if (found.includes(`local\tuser.email ${email}\n`)) {
    const forget = ['config', '--local', '--fixed-value', '--unset-all'];
    await succeeds(git.raw(...forget, 'user.name', name));
    await succeeds(git.raw(...forget, 'user.email', email));
    names = names.filter((line) => line !== `local\tuser.name ${name}`);
  }
  // The last one holds, and can be empty.
  if (names.at(-1)?.split('\tuser.name ')[1]?.trim()) return [];
  return [
    ['user.name', name],
    ['user.email', email],
  ];
}

import { existsSync } from 'node:fs';
import { dirname, join } from 'node:path';

import type { SimpleGit } from 'simple-git';

import { createGit, type GitOptions } from './git-client';

export const holdsRepository = (folder: string): boolean => existsSync(join(folder, '.git'));

/** Git for one repository. Where there is none, git never turns to one further up. */
export const openRepository = (
  folder: string,
  blockTimeoutMs?: number,
  options: GitOptions = {},
): SimpleGit =>
  createGit(folder, blockTimeoutMs, undefined, { ...options, env: onlyHere(folder, options.env) });

/** Variables that keep git from looking for a repository above a folder. */
export const onlyHere = (
  folder: string,
  env: GitOptions['env'] = {},
): Readonly<Record<string, string>> => ({ GIT_CEILING_DIRECTORIES: dirname(folder), ...env });

/** Empty when the repository is on no branch. */
export const currentBranch = async (git: SimpleGit): Promise<string> =>
  (await git.raw('branch', '--show-current')).trim();

/** Whether it holds the newest commits only. */
export const isShallow = async (git: SimpleGit): Promise<boolean> =>
  (await git.raw('rev-parse', '--is-shallow-repository')).trim() === 'true';

/** Whether a command of git ends well, for those that answer a question by it. */
export const succeeds = (command: PromiseLike<unknown>): Promise<boolean> =>
  Promise.resolve(command).then(
    () => true,
    () => false,
  );

/** Commits what is staged and answers the new commit. `how` are further options of git. */
export async function commitStaged(
  git: SimpleGit,
  message: string,
  ...how: string[]
): Promise<string> {
  await git.raw('commit', ...how, '-m', message);
  return headCommit(git);
}

export const headCommit = async (git: SimpleGit): Promise<string> =>
  (await git.raw('rev-parse', 'HEAD')).trim();

/** The name and address of later commits in the repository. */
export async function setAuthor(
  git: SimpleGit,
  { name, email }: { readonly name?: string; readonly email?: string },
): Promise<void> {
  if (name) await git.raw('config', '--local', 'user.name', name);
  if (email) await git.raw('config', '--local', 'user.email', email);
}

/** Git would take a name with a dash in front for an option, and some of those start programs. */
export function asOperand(name: string): string {
  if (!name.startsWith('-')) return name;
  throw new Error(`"${name}" is no name that git knows: it begins with "-".`);
}

import type { SimpleGit } from 'simple-git';

import type { GitOptions } from './git-client';
import type { GitSetting } from './git-environment';
import { openRepository } from './repository';

/**
 * Git for looking at a repository, which may be a stranger's: no program runs that its settings
 * name, and no hook. Commands that compare files get `PLAIN_DIFF` too.
 */
export async function readRepository(
  folder: string,
  blockTimeoutMs?: number,
  options: GitOptions = {},
): Promise<SimpleGit> {
  return openRepository(folder, blockTimeoutMs, {
    ...options,
    env: { ...options.env, GIT_OPTIONAL_LOCKS: '0' },
    settings: [...(options.settings ?? []), NO_HOOKS, ...(await withoutOwnFilters(folder))],
  });
}

/** Keeps a comparison from running the programs of a repository, and those of its submodules. */
export const PLAIN_DIFF = ['--no-ext-diff', '--no-textconv', '--ignore-submodules=dirty'] as const;

export const NO_HOOKS: GitSetting = ['core.hooksPath', '/dev/null'];

const FILTERS = String.raw`^filter\..*\.(clean|smudge|process|required)$`;

/** The filters of the system and of the user stay, also where the repository names others for them. */
async function withoutOwnFilters(folder: string): Promise<GitSetting[]> {
  const found = await openRepository(folder)
    .raw('config', '--null', '--show-scope', '--get-regexp', FILTERS)
    .catch(() => '');
  const trusted = new Map<string, string>();
  const own = new Set<string>();
  const parts = found.split('\0').values();
  for (const scope of parts) {
    const [key = '', ...value] = (parts.next().value ?? '').split('\n');
    if (!key) continue;
    if (scope === 'local' || scope === 'worktree') own.add(key);
    else trusted.set(key, value.join('\n'));
  }
  return [...own].map((key) => [
    key,
    trusted.get(key) ?? (key.endsWith('required') ? 'false' : ''),
  ]);
}

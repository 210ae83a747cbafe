import type { SimpleGit } from 'simple-git';

import { PLAIN_DIFF } from './read-repository';

/** Stands for a repository without commits. */
export const EMPTY_TREE = '4b825dc642cb6eb9a060e54bf8d69288fbee4904';

export interface FileStatistics {
  readonly file: string;
  /** Lines; null in a binary file. */
  readonly changes: number | null;
  readonly insertions: number | null;
  readonly deletions: number | null;
  readonly binary: boolean;
}

export interface DiffStatistics {
  readonly files: readonly FileStatistics[];
  readonly insertions: number;
  readonly deletions: number;
}

/** What "git diff" with these arguments would show, in numbers. */
export async function diffStatistics(
  git: SimpleGit,
  ...range: readonly string[]
): Promise<DiffStatistics> {
  const entries = (await git.raw('diff', ...PLAIN_DIFF, '--numstat', '-z', ...range))
    .split('\0')
    .values();
  const files: FileStatistics[] = [];
  for (const entry of entries) {
    const [, inserted = '', deleted = '', path = ''] = /^(\S+)\t(\S+)\t(.*)$/s.exec(entry) ?? [];
    if (!inserted) continue;
    // The old and the new name of a file follow as entries of their own.
    const file = path || (entries.next(), entries.next().value) || '';
    const binary = inserted === '-';
    const [insertions, deletions] = binary ? [null, null] : [Number(inserted), Number(deleted)];
    files.push({
      file,
      changes: binary ? null : Number(inserted) + Number(deleted),
      insertions,
      deletions,
      binary,
    });
  }
  const sum = (side: 'insertions' | 'deletions') =>
    files.reduce((total, file) => total + (file[side] ?? 0), 0);
  return { files, insertions: sum('insertions'), deletions: sum('deletions') };
}

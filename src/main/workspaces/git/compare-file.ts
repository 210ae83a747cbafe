import { readFile, stat } from 'node:fs/promises';

import type { SimpleGit } from 'simple-git';

import { decodeText, detectText } from '#node/text-encoding';
import type { GitDiff, GitDiffLine } from '#shared/records/git';
import { computeDiff, type UnifiedRow } from '#shared/text/line-diff';

import { workOnTexts } from '../search/text-thread';

const MAX_BYTES = 2_000_000;
/** Shorter texts are compared faster than a thread starts. */
const MAX_CHARACTERS_HERE = 50_000;

/**
 * Compares a file as it was staged, committed or kept in a snapshot with the file as it is now. What
 * does not exist is empty.
 */
export async function compareFile(
  git: SimpleGit,
  path: string,
  file: string,
  /** Where the former file is looked for, as git writes it. The first place that has it counts. */
  places: readonly string[],
): Promise<GitDiff> {
  const [former, size] = await Promise.all([
    findFormer(git, path, places),
    stat(file).then(
      (found) => found.size,
      () => 0,
    ),
  ]);
  if (Math.max(former?.size ?? 0, size) > MAX_BYTES) {
    throw new Error(`${path} is too large to compare.`);
  }

  const originalContent = former ? toText(await git.showBuffer(former.name)) : '';
  const modifiedContent = await readFile(file).then(toText, () => '');
  const rows = await compareLines(originalContent, modifiedContent);
  return { diffLines: rows.map(toDiffLine), originalContent, modifiedContent };
}

export const COMMITTED = ['HEAD:'];
/**
 * While a merge conflict in the file is open, only its sides are staged: the second is our own. The
 * number says that the rest is a path, whatever it looks like.
 */
export const STAGED = [':0:', ':2:'];

async function findFormer(git: SimpleGit, path: string, places: readonly string[]) {
  for (const place of places) {
    const name = `${place}${path}`;
    const size = await git.raw('cat-file', '-s', name).then(Number, () => undefined);
    if (size !== undefined) return { name, size };
  }
  return undefined;
}

const toText = (bytes: Buffer): string => decodeText(bytes, detectText(bytes)?.encoding ?? null);

async function compareLines(original: string, modified: string): Promise<readonly UnifiedRow[]> {
  return original.length + modified.length > MAX_CHARACTERS_HERE
    ? workOnTexts('compareLines', { original, modified })
    : computeDiff(original, modified).unified;
}

const TYPES = { same: 'normal', add: 'added', del: 'deleted' } as const;

const toDiffLine = ({ type, content, lineNumOld, lineNumNew }: UnifiedRow): GitDiffLine => ({
  type: TYPES[type],
  content,
  ...(lineNumOld && { originalLineNum: lineNumOld }),
  ...(lineNumNew && { modifiedLineNum: lineNumNew }),
});

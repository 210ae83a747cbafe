/*
 * Turns the rows of a diff into line numbers of the new text to be marked as added, modified or
 * removed. Rows between two unchanged ones form a run, and each run is put in one group as a
 * whole.
 */
import type { GitDiffLine } from '#shared/records/git';

import type { GitLineChanges } from '../../../../kit/code-editor/text-marks';

export function computeGitLineChanges(lines: readonly GitDiffLine[]): GitLineChanges {
  const changes: Record<keyof GitLineChanges, number[]> = { added: [], modified: [], removed: [] };
  for (let index = 0; index < lines.length; index++) {
    if (lines[index]?.type === 'normal') continue;
    const begin = index;
    while (index < lines.length && lines[index]?.type !== 'normal') index++;
    const run = lines.slice(begin, index);
    const written = run.flatMap(({ modifiedLineNum }) => modifiedLineNum ?? []);
    const hasDeleted = run.some(({ type }) => type === 'deleted');
    // A run with both deleted and new rows marks all its new lines as modified, even when three
    // lines replace one. A run without new lines has no number of its own and borrows a
    // neighbour's.
    if (written.length > 0) changes[hasDeleted ? 'modified' : 'added'].push(...written);
    else changes.removed.push(...nearestLine(lines, begin, index));
  }
  return changes;
}

/** The line after a run of deleted ones, or else the one before it; none in an empty text. */
function nearestLine(lines: readonly GitDiffLine[], begin: number, end: number): number[] {
  const line = lines[end]?.modifiedLineNum ?? lines[begin - 1]?.modifiedLineNum;
  return line === undefined ? [] : [line];
}

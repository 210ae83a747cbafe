import type { GitFileStatus } from '#shared/records/git';

import { foldersAbove } from './explorer-rows';

export interface ChangeMark {
  /** The first letter of what git says; a folder has none. */
  readonly letter: string;
  readonly status: GitFileStatus['status'];
}

/** What has changed, by path. Folders that hold a change are marked too. */
export function changeMarks(
  ...lists: readonly (readonly GitFileStatus[])[]
): ReadonlyMap<string, ChangeMark> {
  const marks = new Map<string, ChangeMark>();
  for (const { path, status } of lists.flat()) {
    marks.set(path, { status, letter: status.charAt(0).toUpperCase() });
    // From the inside: what is above a marked folder has its mark already.
    for (const folder of foldersAbove(path).toReversed()) {
      if (marks.has(folder)) break;
      marks.set(folder, { status: 'modified', letter: '' });
    }
  }
  return marks;
}

import type { FolderEntry } from '../dialog-messages';

export type SortBy = 'name' | 'modified' | 'bytes';

const collator = new Intl.Collator(undefined, { numeric: true, sensitivity: 'base' });

const COMPARE: Record<SortBy, (a: FolderEntry, b: FolderEntry) => number> = {
  name: (a, b) => collator.compare(a.name, b.name),
  // The newest and the largest are what one looks for.
  modified: (a, b) => b.modified - a.modified,
  bytes: (a, b) => b.bytes - a.bytes,
};

/** Folders first, then in the order that the user chose. */
export function sorted(
  entries: readonly FolderEntry[],
  by: SortBy,
  isReversed: boolean,
): FolderEntry[] {
  const direction = isReversed ? -1 : 1;
  return entries.toSorted(
    (a, b) => Number(b.isFolder) - Number(a.isFolder) || direction * COMPARE[by](a, b),
  );
}

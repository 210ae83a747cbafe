/*
 * Builds the menu for one entry of the tree, or for the workspace folder, which is told apart by
 * its empty path. The kind of entry, its state and the platform decide which items appear, how
 * they are labelled and which keys are shown beside them. Items are written in groups with false
 * for those that don't apply, and come out as one flat list that marks where each group starts.
 * The ids are the same actions that the tree's keys ask for.
 */
import type { WorkspaceTreeNode } from '#shared/records/workspace';

import { type Platform, revealInFolderLabel } from '../../../../kit/keyboard/platform';
import type { ActionMenuItem } from '../../../../kit/menu/menu-entries';
import type { ClipboardEntry } from './explorer-clipboard';

export type EntryAction =
  | 'newFile'
  | 'newFolder'
  | 'open'
  | 'openChanges'
  | 'addToChat'
  | 'reveal'
  | 'cut'
  | 'copy'
  | 'paste'
  | 'copyPath'
  | 'copyRelativePath'
  | 'rename'
  | 'delete';

export type EntryMenuItem = ActionMenuItem & { readonly id: EntryAction };

/** The workspace folder itself, as an entry of its own tree. */
export const ROOT: WorkspaceTreeNode = { name: '', path: '', type: 'dir' };

interface EntryKeys {
  readonly copyPath: string;
  readonly reveal: string;
  readonly rename: string;
  readonly delete: string;
}

/**
 * These are only the hints shown in the menu; the keys themselves are matched in treeKeyOf, so a
 * change must be made in both places.
 */
const MAC_KEYS: EntryKeys = {
  copyPath: 'alt+mod+C',
  reveal: 'alt+mod+R',
  rename: '↩',
  delete: 'mod+Backspace',
};
const OTHER_KEYS: EntryKeys = {
  copyPath: 'Shift+alt+C',
  reveal: 'Shift+alt+R',
  rename: 'F2',
  delete: 'Delete',
};

interface EntryState {
  readonly isOpen: boolean;
  readonly isChanged: boolean;
  /** What can be pasted here. */
  readonly clipboard: ClipboardEntry | null;
}

/** What can be done with an entry of the explorer. */
export function entryMenu(
  { path, type }: WorkspaceTreeNode,
  { isOpen, isChanged, clipboard }: EntryState,
  platform: Platform,
): readonly EntryMenuItem[] {
  const keys = platform === 'mac' ? MAC_KEYS : OTHER_KEYS;
  const isFolder = type === 'dir';
  const isEntry = path !== '';
  const hint =
    clipboard &&
    (clipboard.mode === 'cut' ? `Move ${clipboard.name}` : `Paste a copy of ${clipboard.name}`);
  // Opening a folder means toggling it, so its label tells which way it will go.
  const open = !isFolder ? 'Open' : isOpen ? 'Collapse' : 'Expand';

  const groups: readonly (readonly (EntryMenuItem | false)[])[] = [
    [
      isFolder && { id: 'newFile', label: 'New File…' },
      isFolder && { id: 'newFolder', label: 'New Folder…' },
    ],
    [
      isEntry && { id: 'open', label: open },
      !isFolder && isChanged && { id: 'openChanges', label: 'Open Changes' },
      !isFolder && { id: 'addToChat', label: 'Add to Chat' },
      { id: 'reveal', label: revealInFolderLabel(platform), keys: keys.reveal },
    ],
    [
      isEntry && { id: 'cut', label: 'Cut', keys: 'mod+X' },
      isEntry && { id: 'copy', label: 'Copy', keys: 'mod+C' },
      { id: 'paste', label: 'Paste', keys: 'mod+V', disabled: !clipboard, hint: hint ?? undefined },
    ],
    [
      { id: 'copyPath', label: 'Copy Path', keys: keys.copyPath },
      isEntry && { id: 'copyRelativePath', label: 'Copy Relative Path' },
    ],
    [
      isEntry && { id: 'rename', label: 'Rename…', keys: keys.rename },
      isEntry && { id: 'delete', label: 'Delete', keys: keys.delete, danger: true },
    ],
  ];
  // The false items go before the index is taken, so the mark lands on the first item that is
  // left. For a file the first group is empty and adds nothing, and 'open' starts the next one.
  return groups.flatMap((group) =>
    group
      .filter((item) => item !== false)
      .map((item, index) => ({ ...item, startsGroup: index === 0 })),
  );
}

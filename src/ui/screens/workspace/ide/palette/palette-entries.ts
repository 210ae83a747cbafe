/*
 * Decides what the palette lists for a query and which icon an entry gets. The trimmed query picks
 * one of three sources: nothing typed gives the fixed start entries and the recent files, a
 * leading ">" filters the commands, and other text goes to `findFiles`. Entries are plain data
 * whose `choice` says what should happen, and the component that shows them emits it.
 */
import { fileLook } from '../../../../kit/icon/file-look';
import type { IconName } from '../../../../kit/icon/icons';

import type { WorkspaceTab } from '../activity-bar';
import { baseName } from '../../base-name';
import { type IndexedFile, findFiles } from './find-files';

export type PaletteAction =
  'reload' | 'openFolder' | 'toggleTerminal' | 'formatDocument' | 'clearVibe' | 'insertFile';

/** What choosing an entry does. One with a query goes on in the palette. */
export type PaletteChoice =
  | { readonly query: string }
  | { readonly tab: WorkspaceTab }
  | { readonly action: PaletteAction }
  | { readonly file: string };

export interface PaletteEntry {
  readonly label: string;
  /**
   * The full path for a file. `paletteIcon` tells files from commands by this text, and together
   * with the label it must be unique within a list, as the two form the key of a row.
   */
  readonly desc: string;
  /**
   * A text only, which binds no key. Recent files carry `RECENT` here, and files that were
   * searched for leave it empty.
   */
  readonly shortcut: string;
  readonly choice: PaletteChoice;
}

/**
 * Also the mark by which `paletteIcon` knows a recent file, so both places must use this constant.
 */
const RECENT = 'recently opened';

const COMMANDS: readonly PaletteEntry[] = [
  {
    label: 'Go to File',
    desc: 'Switch to file search',
    shortcut: 'Ctrl + P',
    choice: { query: '' },
  },
  {
    label: 'Search for Text %',
    desc: 'Focus global search tab',
    shortcut: 'Ctrl + Shift + F',
    choice: { tab: 'search' },
  },
  {
    label: 'Source Control (Git)',
    desc: 'Focus git side control panel',
    shortcut: 'Ctrl + Shift + G',
    choice: { tab: 'git' },
  },
  {
    label: 'Refresh Workspace Files',
    desc: 'Reload directories and open tabs',
    shortcut: 'F5',
    choice: { action: 'reload' },
  },
  {
    label: 'Open Workspace Folder',
    desc: 'Reveal folder in OS explorer',
    shortcut: 'Ctrl + K O',
    choice: { action: 'openFolder' },
  },
  {
    label: 'Toggle Terminal',
    desc: 'Open or close the workspace terminal panel',
    shortcut: 'Ctrl + `',
    choice: { action: 'toggleTerminal' },
  },
  {
    label: 'Format Document',
    desc: 'Format the active editor file with the native editor formatter',
    shortcut: 'Shift + Alt + F',
    choice: { action: 'formatDocument' },
  },
  {
    label: 'Clear Vibe Conversation',
    desc: 'Erase all messages and history',
    shortcut: 'Ctrl + L',
    choice: { action: 'clearVibe' },
  },
  {
    label: 'Insert Active File Reference',
    desc: 'Embed file tag context in Vibe chat prompt',
    shortcut: 'Ctrl + I',
    choice: { action: 'insertFile' },
  },
];

/**
 * The entry with the query ">" leads on to the commands above.
 */
const START: readonly PaletteEntry[] = [
  {
    label: 'Go to File',
    desc: 'Search workspace files',
    shortcut: 'Ctrl + P',
    choice: { query: '' },
  },
  {
    label: 'Show and Run Commands >',
    desc: 'Open Command Palette list',
    shortcut: 'Ctrl + Shift + P',
    choice: { query: '>' },
  },
  {
    label: 'Search for Text %',
    desc: 'Focus global search sidebar',
    shortcut: '',
    choice: { tab: 'search' },
  },
  {
    label: 'Open Source Control (Git)',
    desc: 'Show commit changes list',
    shortcut: '',
    choice: { tab: 'git' },
  },
];

/**
 * Blanks around the query do not count, so " >" asks for commands and "  " for nothing.
 */
export const isFileQuery = (query: string): boolean =>
  query.trim() !== '' && !query.trim().startsWith('>');

/** What the palette offers for a query: commands behind ">", files, or where to begin. */
export function paletteEntries(
  query: string,
  files: readonly IndexedFile[],
  recentFiles: readonly string[],
): readonly PaletteEntry[] {
  const wanted = query.trim().toLowerCase();
  // Recent paths are not looked up in the index, so they appear even before it has been loaded.
  // Their order is kept.
  if (!wanted) return [...START, ...recentFiles.map((path) => fileEntry(path, RECENT))];
  if (isFileQuery(wanted))
    return findFiles(wanted, files, recentFiles).map((path) => fileEntry(path));
  // "> TERM" has become "> term" by now and leaves "term". A lone ">" leaves an empty text, which
  // every command includes, so all are listed.
  const command = wanted.slice(1).trim();
  return COMMANDS.filter(({ label, desc }) =>
    [label, desc].some((text) => text.toLowerCase().includes(command)),
  );
}

function fileEntry(path: string, shortcut = ''): PaletteEntry {
  return { label: baseName(path), desc: path, shortcut, choice: { file: path } };
}

/**
 * Tested in this order against the label in lower case, and the first match counts.
 */
const COMMAND_ICONS: readonly (readonly [word: RegExp, icon: IconName])[] = [
  [/search/, 'search'],
  [/git|control/, 'git'],
  [/terminal/, 'code'],
  [/format/, 'sparkles'],
  [/command/, 'bolt'],
];

export function paletteIcon({ label, desc, shortcut }: PaletteEntry): IconName {
  // A slash or a dot marks a path, so the `desc` of a command must contain neither, or it would be
  // drawn as a file. The first test covers recent files whose path has neither.
  if (shortcut === RECENT || /[/.]/.test(desc)) return fileLook(desc).icon;
  const name = label.toLowerCase();
  return COMMAND_ICONS.find(([word]) => word.test(name))?.[1] ?? 'file';
}

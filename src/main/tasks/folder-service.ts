/*
 * Keeps the list of recent folders as a JSON array of paths under one setting. Each change reads
 * the whole list, builds a new one and stores it again, so the order in the array is the order
 * shown.
 */
import { basename } from 'node:path';

import type { RecentFolder } from '#shared/records/workspace';

import { desktop } from '../../desktop/desktop';
import { safeParse } from '../database/client';
import { settingsRepo } from '../database/repos/settings-repo';
import { dialogParent } from '../core/dialog-parent';

const SETTING = 'recent.projectFolders';
const MAX_FOLDERS = 12;

/** The user's own folders in which work was done, last used first. Some may be gone by now. */
export const folderService = {
  /** Null when the user cancelled. */
  async select(): Promise<{ path: string } | null> {
    const [path] = await desktop().dialogs.open(
      { title: 'Select project folder', choose: 'folder', newFolder: true },
      dialogParent(),
    );
    if (!path) return null;
    rememberFolder(path);
    return { path };
  },

  // The root folder "/" has no base name, so its path serves as its name.
  recent: (): RecentFolder[] => read().map((path) => ({ path, name: basename(path) || path })),

  forget(path: string): RecentFolder[] {
    if (path) store(read().filter((known) => known !== path));
    return folderService.recent();
  },

  clearRecents(): RecentFolder[] {
    store([]);
    return [];
  },
};

/** Puts a folder first in the list. */
export function rememberFolder(path: string | null | undefined): void {
  if (!path?.trim()) return;
  // Removing the path before the cut keeps a folder that is used again from costing another its
  // place.
  store([path, ...read().filter((known) => known !== path)].slice(0, MAX_FOLDERS));
}

function read(): string[] {
  const stored = safeParse<unknown>(settingsRepo.get(SETTING) ?? null, null);
  // Damaged or foreign content reads as an empty list, and entries that are no strings are
  // dropped.
  return Array.isArray(stored) ? stored.filter((path) => typeof path === 'string') : [];
}

function store(paths: readonly string[]): void {
  settingsRepo.set(SETTING, JSON.stringify(paths));
}

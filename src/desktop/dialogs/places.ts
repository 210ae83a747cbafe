/*
 * Gathers the user's folders, the recent ones and the disks as candidates, then checks them
 * against the file system and keeps those that are there. Repeated paths go too, and a group left
 * without places is dropped. A missing folder or disk does not make it fail, since both listing
 * the mounts and checking a path turn an error into absence.
 */
import { readdir, stat } from 'node:fs/promises';
import { basename, join } from 'node:path';

import { withinTime } from '#node/within-time';

import type { AppFolders } from '../desktop';
import { findUserFolders } from '../user-folders';
import type { Place, PlaceGroup } from './dialog-messages';

const SYMBOLS = ['desktop', 'documents', 'downloads', 'pictures'] as const;

/** Folders in which the system mounts disks. */
const MOUNT_FOLDERS: Partial<Record<NodeJS.Platform, (user: string) => readonly string[]>> = {
  darwin: () => ['/Volumes'],
  linux: (user) => [`/run/media/${user}`, `/media/${user}`],
};

/** What the side of a file dialog offers: only folders that are there. */
export async function findPlaces(
  folders: AppFolders,
  recentFolders: readonly string[],
): Promise<PlaceGroup[]> {
  const own = findUserFolders(folders.home);
  const user: Place[] = [
    { symbol: 'home', label: 'Home', path: folders.home },
    ...SYMBOLS.map((symbol) => ({ symbol, label: basename(own[symbol]), path: own[symbol] })),
  ];
  // The base name of a root such as `/` is empty, so its whole path becomes the label.
  const recent = recentFolders.map((path): Place => ({
    symbol: 'folder',
    label: basename(path) || path,
    path,
  }));
  const groups = [
    { label: 'Places', places: user },
    { label: 'Recent', places: recent },
    { label: 'Disks', places: await findDisks(basename(folders.home)) },
  ];
  // The order of the groups decides which of two equal paths stays: a home folder used recently
  // remains under Places.
  const all = groups.flatMap(({ places }) => places);
  // The checks run side by side, so several silent disks together cost about one time limit.
  const present = await Promise.all(all.map(({ path }) => isFolder(path)));
  // A folder shows once, such as a desktop that is the home folder.
  const kept = all.filter(
    ({ path }, index) => present[index] && all.findIndex((place) => place.path === path) === index,
  );
  return groups
    .map(({ label, places }) => ({ label, places: places.filter((place) => kept.includes(place)) }))
    .filter(({ places }) => places.length > 0);
}

async function findDisks(user: string): Promise<Place[]> {
  if (process.platform === 'win32') {
    // Codes 65 to 90 give A to Z. Each letter is offered here, and `isFolder` later drops those
    // without a disk.
    const letters = Array.from({ length: 26 }, (_, index) => String.fromCharCode(65 + index));
    return letters.map((letter) => ({ symbol: 'disk', label: `${letter}:`, path: `${letter}:\\` }));
  }
  // A mount folder that cannot be read counts as empty, and a platform without an entry yields
  // only the root.
  const mounts = (MOUNT_FOLDERS[process.platform]?.(user) ?? []).map(async (folder) =>
    (await readdir(folder).catch(() => [])).map((name) => join(folder, name)),
  );
  const disks = (await Promise.all(mounts)).flat();
  return [
    { symbol: 'disk', label: 'Computer', path: '/' },
    ...disks.map((path): Place => ({ symbol: 'disk', label: basename(path), path })),
  ];
}

/** A disk that does not answer, such as a lost network share, must not hold up the dialog. */
async function isFolder(path: string): Promise<boolean> {
  try {
    const limit = { ms: 300, timeoutMessage: `${path} does not answer.` };
    return (await withinTime(limit, () => stat(path))).isDirectory();
  } catch {
    return false;
  }
}

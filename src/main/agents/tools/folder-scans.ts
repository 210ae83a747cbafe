import type { FileHashes, ScanCalls } from '#shared/scan-work';

import { WorkThread } from '../../workers/work-thread';

/** Folders are read in threads: how much a workspace holds must not decide how long anybody waits. */
const scans = new WorkThread<ScanCalls>('scan');
/** Patterns come from models. One that never ends takes only other searches along. */
const searches = new WorkThread<ScanCalls>('scan');

export const listFolder = (folder: string) => scans.call('list', { folder });

export const searchLines = (search: ScanCalls['search']['input']) =>
  searches.call('search', search);

/** The upper levels of the workspace, as the model reads them. */
export const fileTree = (root: string): Promise<string> => scans.call('tree', { root });

/** What each script exports and imports; empty for other projects, and when it cannot be told. */
export const buildSymbolContext = (workspaceDir: string): Promise<string> =>
  scans.call('symbols', { root: workspaceDir }).catch(() => '');

/** The hashes of the workspace's files, to tell later what has changed. The first one takes longest. */
export const workspaceMutationSnapshot = (
  root: string,
  protectedPaths: readonly string[],
): Promise<FileHashes> => scans.call('hashes', { root, protectedPaths });

/** How many files were added, removed or changed from one to the other. */
export function changedSnapshotEntries(before: FileHashes, after: FileHashes): number {
  const removed = before.keys().filter((path) => !after.has(path));
  const changed = after.entries().filter(([path, hash]) => before.get(path) !== hash);
  return [...removed, ...changed].length;
}

export const findCovered = (root: string, folder: string, patterns: readonly string[]) =>
  scans.call('findCovered', { root, folder, patterns });

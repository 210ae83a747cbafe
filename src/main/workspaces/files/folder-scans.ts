import type { ScanCalls, WorkspaceLook } from '#shared/worker-calls/scan';

import { WorkThread } from '../../workers/work-thread';

/** Folders are read in threads: how much a workspace holds must not decide how long anybody waits. */
const scans = new WorkThread<ScanCalls>('scan');
/** Patterns come from models. One that never ends takes only other searches along. */
const searches = new WorkThread<ScanCalls>('scan');

export const listFolder = (folder: string) => scans.call('list', { folder });

export const hasFileNewerThan = (root: string, than: number): Promise<boolean> =>
  scans.call('hasNewer', { root, than });

export const searchLines = (search: ScanCalls['search']['input']) =>
  searches.call('search', search);

/** The upper levels of the workspace, as the model reads them. */
export const fileTree = (root: string): Promise<string> => scans.call('tree', { root });

/** What each script exports and imports; empty for other projects, and when it cannot be told. */
export const buildSymbolContext = (workspaceDir: string): Promise<string> =>
  scans.call('symbols', { root: workspaceDir }).catch(() => '');

export const lookAtFiles = (
  root: string,
  protectedPaths: readonly string[],
  before?: WorkspaceLook,
): Promise<WorkspaceLook> => scans.call('look', { root, protectedPaths, before: before?.seen });

export const findCovered = (root: string, folder: string, patterns: readonly string[]) =>
  scans.call('findCovered', { root, folder, patterns });

import { readStored, writeStored } from '../../../../services/stored-value';
import { type OpenFileRecord, isModified } from './open-file';

const MOST_RESTORED = 10;

const tabsKey = (taskId: string): string => `orvane:workspace:tabs:${taskId}`;
const draftsKey = (taskId: string): string => `orvane:workspace:drafts:${taskId}`;

export interface KeptTabs {
  readonly paths: readonly string[];
  readonly active: string | null;
}

/** The tabs that a workspace had when it was left. */
export function readTabs(taskId: string): KeptTabs {
  const { paths, active }: { paths?: unknown; active?: unknown } = Object(
    readStored(tabsKey(taskId)),
  );
  const listed: unknown[] = Array.isArray(paths) ? paths : [];
  const all = listed.filter((path) => typeof path === 'string');
  // Those around the active one, which the user was at work on.
  const end = Math.max(all.findIndex((path) => path === active) + 1, MOST_RESTORED);
  return {
    paths: all.slice(end - MOST_RESTORED, end),
    active: typeof active === 'string' ? active : null,
  };
}

export function keepTabs(taskId: string, tabs: KeptTabs): void {
  writeStored(tabsKey(taskId), tabs);
}

/** What was written and not saved when the workspace was left, or its window ended. */
export function readDrafts(taskId: string): readonly OpenFileRecord[] {
  const drafts = readStored(draftsKey(taskId));
  return Array.isArray(drafts) ? drafts : [];
}

/**
 * Keeps what is not saved of the files that were `changed` here. Another window on the same folder
 * has drafts of its own.
 */
export function keepDrafts(
  taskId: string,
  files: readonly OpenFileRecord[],
  changed: ReadonlySet<string>,
): void {
  const others = readDrafts(taskId).filter(({ path }) => !changed.has(path));
  const own = files.filter((file) => changed.has(file.path) && isModified(file));
  writeStored(draftsKey(taskId), [...others, ...own]);
}

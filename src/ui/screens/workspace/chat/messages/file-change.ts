import type { TaskRefineEvent } from '#shared/records/chat-coding';
import type { GitFileStatus } from '#shared/records/git';

/** A file that the agent has changed in a run. */
export interface FileChange {
  /** Below the workspace. */
  readonly path: string;
  readonly label: 'Created' | 'Changed' | 'Deleted';
  readonly action: 'added' | 'changed' | 'deleted';
}

/** A file that the user wants to see the agent's changes in. */
export interface AgentChange {
  readonly path: string;
  /** The snapshot from before the agent began. */
  readonly since?: string;
}

type GitChanges = readonly Pick<GitFileStatus, 'path' | 'status'>[];

const CREATED = { label: 'Created', action: 'added' } as const;
const CHANGED = { label: 'Changed', action: 'changed' } as const;
const DELETED = { label: 'Deleted', action: 'deleted' } as const;

/** Which file an event tells of, and what became of it. Git knows where the event does not say. */
export function fileChangeOf(
  { kind, title, detail }: TaskRefineEvent,
  gitChanges: GitChanges,
): FileChange | undefined {
  const told = title.toLowerCase();
  if (kind !== 'edit' || !detail || told.includes('directory')) return undefined;
  // "src/(shop)/cart.ts (120 chars)": only the last note is none of the path.
  const text = detail.replace(/\s\([^()]*\)\s*$/, '').trim();
  const path = told.includes('rename') ? (text.split(' → ').at(-1) ?? text) : text;
  if (!path) return undefined;
  if (told.includes('delete')) return { path, ...DELETED };
  if (told.includes('create') || told.includes('added')) return { path, ...CREATED };
  const status = gitChanges.find((change) => change.path === path)?.status;
  return { path, ...(status === 'added' ? CREATED : status === 'deleted' ? DELETED : CHANGED) };
}

/** Each file once, with what became of it in the end. */
export function changedFiles(
  events: readonly TaskRefineEvent[],
  gitChanges: GitChanges,
): FileChange[] {
  const files = new Map<string, FileChange>();
  for (const event of events) {
    const change = fileChangeOf(event, gitChanges);
    if (!change) continue;
    // A file that was made and then changed is a new file for the user.
    const isStillNew = files.get(change.path)?.action === 'added' && change.action === 'changed';
    if (!isStillNew) files.set(change.path, change);
  }
  return [...files.values()];
}

export const isSameChange = (one: readonly FileChange[], other: readonly FileChange[]): boolean =>
  one.length === other.length &&
  one.every(({ path, action }, index) => {
    const also = other[index];
    return path === also?.path && action === also.action;
  });

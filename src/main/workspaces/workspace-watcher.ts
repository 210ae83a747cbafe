import { existsSync } from 'node:fs';

import { IPC_EVENTS } from '#shared/channels';
import { ALWAYS_SKIPPED, SKIPPED_FOLDERS } from '#shared/skipped-folders';

import { eventBus } from '../core/event-bus';
import { createLogger } from '../core/logger';
import { effectiveWorkspaceDir } from '../tasks/task-workspace';

const MAX_WATCHERS = 5;
/** Changes within this time are told as one. */
const DEBOUNCE_MS = 400;

/**
 * Folders that tools fill, in any letter case. They are left out before anything is watched: Linux
 * has only so many watches, and one installation of packages takes thousands.
 */
const IGNORED = [
  new RegExp(`(?:^|[\\\\/])(?:${ALWAYS_SKIPPED.map(inAnyCase).join('|')})(?:[\\\\/]|$)`),
  // What lies in "src" is code.
  new RegExp(
    `^(?!(?:.*[\\\\/])?src[\\\\/])(?:.*[\\\\/])?(?:${SKIPPED_FOLDERS.map(inAnyCase).join('|')})(?:[\\\\/]|$)`,
  ),
];

/** The watcher knows no flags. */
function inAnyCase(name: string): string {
  const escaped = name.replaceAll('.', '\\.');
  return escaped.replace(/[a-z]/g, (letter) => `[${letter}${letter.toUpperCase()}]`);
}

interface Watch {
  lastUsed: number;
  /** Set while a change waits to be told. */
  timer?: NodeJS.Timeout;
  /** Ends the watch of the folder, once there is one. */
  close?: () => Promise<void>;
}

const logger = createLogger('workspace-watcher');
const watches = new Map<string, Watch>();

/** Tells the screens when files change in the workspaces that they show. */
export const workspaceWatcher = {
  /** Watches the workspace of a task unless it does already. */
  ensure(taskId: string): void {
    const known = watches.get(taskId);
    if (known) {
      known.lastUsed = Date.now();
      return;
    }
    const folder = effectiveWorkspaceDir(taskId);
    if (!existsSync(folder)) return;
    if (watches.size >= MAX_WATCHERS) stopOldest();
    const watch: Watch = { lastUsed: Date.now() };
    watches.set(taskId, watch);
    void start(taskId, folder, watch);
  },

  isWatching: (taskId: string): boolean => watches.has(taskId),

  stop(taskId: string): void {
    const watch = watches.get(taskId);
    if (!watch) return;
    watches.delete(taskId);
    clearTimeout(watch.timer);
    watch.close?.().catch(() => {});
  },

  stopAll(): void {
    for (const taskId of watches.keys()) workspaceWatcher.stop(taskId);
  },
};

async function start(taskId: string, folder: string, watch: Watch): Promise<void> {
  try {
    const { default: watcher } = await import('@parcel/watcher');
    const onChange = (error: Error | null) => {
      if (watches.get(taskId) !== watch) return;
      if (!error) return announce(taskId, watch);
      logger.warn('Workspace watcher error — stopping', { taskId, error });
      workspaceWatcher.stop(taskId);
    };
    const subscription = await watcher.subscribe(folder, onChange, { ignore: IGNORED });
    watch.close = () => subscription.unsubscribe();
    // It may have been stopped while it started.
    if (watches.get(taskId) !== watch) return await watch.close();
    logger.info('Watching workspace', { taskId, folder });
  } catch (error) {
    logger.warn('Workspace watcher unavailable', { taskId, error });
    if (watches.get(taskId) === watch) watches.delete(taskId);
  }
}

function announce(taskId: string, watch: Watch): void {
  watch.timer ??= setTimeout(() => {
    watch.timer = undefined;
    eventBus.publish(IPC_EVENTS.workspaceChanged, { taskId });
  }, DEBOUNCE_MS).unref();
}

function stopOldest(): void {
  const [oldest] = [...watches].sort(([, one], [, other]) => one.lastUsed - other.lastUsed);
  if (oldest) workspaceWatcher.stop(oldest[0]);
}

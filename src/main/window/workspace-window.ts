import { existsSync, statSync } from 'node:fs';
import { dirname, resolve } from 'node:path';

import { messageOf } from '#shared/errors';

import { desktop, type DesktopWindow } from '../../desktop/desktop';
import { describeDiskProblem } from '../core/disk-problem';
import { createLogger } from '../core/logger';
import { canonicalPathKey } from '../core/paths';
import { isApplicationExecutablePath } from '../shell-integration/launch-arguments';
import { taskService } from '../task-commands/task-service';
import { bringForward, createAppWindow, showWhenReady } from './app-window';
import { focusMainWindow } from './main-window';
import { loadRendererRoute, standaloneRoute } from './screens';

const logger = createLogger('window');

const SIZE = { width: 1560, height: 940, minWidth: 1120, minHeight: 720 };

/** By the canonical key of their folder, so that a folder never has two windows. */
const windows = new Map<string, DesktopWindow>();

/** Opens the workspace window of a folder, or of the folder that a file lies in. */
export function createWorkspaceWindow(path: string): { id: string } {
  const given = resolve(path);
  const task = taskService.openProjectCode(statSync(given).isFile() ? dirname(given) : given);
  const workspaceRoot = task.workspaceRoot ?? given;
  const key = canonicalPathKey(workspaceRoot);
  const open = windows.get(key);
  if (open) {
    bringForward(open);
    return { id: task.id };
  }
  const context = { taskId: task.id, workspaceRoot };
  const window = createAppWindow({
    ...SIZE,
    title: `${task.name} - Orvane`,
    label: 'workspace',
    context,
    clampedMessage: 'IDE window clamped to the display work area',
  });
  windows.set(key, window);
  window.onClosed(() => void windows.delete(key));
  window.onCrashed(({ reason }) =>
    logger.error('[workspace] process gone', { reason, taskId: task.id }),
  );
  showWhenReady(window);
  loadRendererRoute(window, standaloneRoute(`/tasks/${encodeURIComponent(task.id)}/workspace`));
  return { id: task.id };
}

let servicesReady = false;
let waiting: string[] = [];

/**
 * Opens a folder that a launch, a link or the system asks for. One that comes before the workspaces
 * can be read waits for `openWaitingWorkspaces`.
 */
export function openWorkspaceWindowFromPath(folderPath: string): void {
  if (isApplicationExecutablePath(folderPath, desktop().app.executable)) {
    logger.warn('Ignoring a request to open Orvane itself as a workspace', { folderPath });
    return;
  }
  if (!servicesReady) {
    waiting.push(folderPath);
    return;
  }
  try {
    createWorkspaceWindow(folderPath);
  } catch (error) {
    logger.error('Could not open workspace window', { folderPath, error });
    focusMainWindow();
    const reason = existsSync(folderPath)
      ? (describeDiskProblem(error) ?? messageOf(error))
      : `There is nothing at ${folderPath}.`;
    void desktop().dialogs.alert('Orvane could not open this folder.', reason);
  }
}

/** From now on workspaces open at once. */
export function allowWorkspaceWindows(): void {
  servicesReady = true;
}

export function openWaitingWorkspaces(): void {
  const folders = waiting;
  waiting = [];
  folders.forEach(openWorkspaceWindowFromPath);
}

import { existsSync, statSync } from 'node:fs';
import { dirname, resolve } from 'node:path';

import { messageOf } from '#shared/errors';
import type { Task } from '#shared/records/task';

import { desktop, type DesktopWindow } from '../../desktop/desktop';
import { describeDiskProblem } from '../core/disk-problem';
import { createLogger } from '../core/logger';
import { isApplicationExecutablePath } from '../shell-integration/launch-arguments';
import { taskService } from '../task-commands/task-service';
import { bringForward, createAppWindow, showWhenReady } from './app-window';
import { focusMainWindow } from './main-window';
import { loadRendererRoute, standaloneRoute } from './screens';

const logger = createLogger('window');

const SIZE = { width: 1560, height: 940, minWidth: 1120, minHeight: 720 };

const windows = new Set<DesktopWindow>();

/** A window can go to another folder, so its address says which one it shows. */
const windowOf = ({ id }: Task): DesktopWindow | undefined =>
  [...windows].find(({ address }) => address.includes(`#${workspaceRoute(id)}`));

const workspaceRoute = (taskId: string) => `/tasks/${encodeURIComponent(taskId)}/workspace`;
const titleOf = ({ name }: Task) => `${name} - Orvane`;

/** Opens a folder's workspace for a window that goes there itself, and names the window after it. */
export function openFolderIn(window: DesktopWindow | undefined, path: string): Task {
  const task = taskService.openProjectCode(path);
  if (window && windows.has(window)) window.setTitle(titleOf(task));
  return task;
}

/**
 * Opens the workspace window of a folder, or of the folder that a file lies in. A folder never has
 * two.
 */
export function createWorkspaceWindow(path: string): { id: string } {
  const given = resolve(path);
  const task = taskService.openProjectCode(statSync(given).isFile() ? dirname(given) : given);
  const open = windowOf(task);
  if (open) {
    bringForward(open);
    return { id: task.id };
  }
  const context = { taskId: task.id, workspaceRoot: task.workspaceRoot ?? given };
  const window = createAppWindow({
    ...SIZE,
    title: titleOf(task),
    label: 'workspace',
    context,
    clampedMessage: 'IDE window clamped to the display work area',
  });
  windows.add(window);
  window.onClosed(() => void windows.delete(window));
  window.onCrashed(({ reason }) =>
    logger.error('[workspace] process gone', { reason, taskId: task.id }),
  );
  showWhenReady(window);
  loadRendererRoute(window, standaloneRoute(workspaceRoute(task.id)));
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

/*
 * Connects the task channels to the task service: the life of a task first, then the files of its
 * workspace. Most handlers only turn named fields into positional arguments. The exceptions warn
 * about a workspace, start a watcher, or answer with the `id` through a small wrapper, because the
 * operation has no answer of its own.
 */
import { IPC } from '#shared/channels';

import { createLogger } from '../../core/logger';
import { taskService } from '../../tasks/task-service';
import { workspaceWatcher } from '../../tasks/workspace-watcher';
import { handle } from '../handle';
import { warnIfUnsafeWorkspace } from './unsafe-workspace';

/**
 * Handed to the workspace check, so its warnings carry the task scope.
 */
const logger = createLogger('ipc:task');

/** Tasks, and the files of the workspace that each of them has. */
export function registerTaskRoutes(): void {
  // `source` is split off because the service takes it as a separate argument. The default applies
  // only when the field is undefined: an input with just a `workspaceRoot` is created with the
  // source 'user'.
  handle(IPC.task.create, ({ source = 'user', ...submission }) => {
    // This only warns: the result is not used, and creation goes on unless the check itself
    // throws.
    warnIfUnsafeWorkspace(submission.workspaceRoot, logger);
    return taskService.create(submission, source);
  });
  handle(IPC.task.update, ({ id, patch }) => taskService.update(id, patch));
  handle(IPC.task.continue, ({ id, source = 'user', ...next }) =>
    taskService.continue(id, next, source),
  );
  // The method is passed without its object, here and in the four lines below, so it runs without
  // `taskService` as its `this` and must not rely on it.
  handle(IPC.task.cancel, andAnswerId(taskService.cancel));
  handle(IPC.task.forceStop, andAnswerId(taskService.forceStop));
  handle(IPC.task.pause, andAnswerId(taskService.pause));
  handle(IPC.task.resume, andAnswerId(taskService.resume));
  handle(IPC.task.delete, andAnswerId(taskService.remove));
  handle(IPC.task.recoveryPlan, ({ id }) => taskService.recoveryPlan(id));
  handle(IPC.task.retry, ({ id, mode }) => taskService.retry(id, mode));
  handle(IPC.task.get, ({ id }) => taskService.get(id));
  // What remains after `status` is taken out goes on as one object that describes the page.
  handle(IPC.task.list, ({ status, ...page }) => taskService.list(status, page));
  handle(IPC.task.steps, ({ id }) => taskService.steps(id));
  handle(IPC.task.files, ({ id }) => taskService.files(id));
  handle(IPC.task.output, ({ id, format }) => taskService.output(id, format));
  handle(IPC.task.outputs, ({ id, format }) => taskService.outputs(id, format));

  handle(IPC.task.openWorkspace, ({ id }) => taskService.openWorkspace(id));
  handle(IPC.task.openProjectCode, ({ path }) => taskService.openProjectCode(path));
  handle(IPC.task.tree, ({ id }) => {
    // Comes before the tree is read, so the watcher has been asked for by the time the window gets
    // its first listing.
    workspaceWatcher.ensure(id);
    return taskService.tree(id);
  });
  handle(IPC.task.treeChildren, ({ id, path }) => taskService.treeChildren(id, path));
  handle(IPC.task.fileIndex, ({ id }) => taskService.fileIndex(id));
  handle(IPC.task.readFile, ({ id, path, encoding }) => taskService.readFile(id, path, encoding));
  handle(IPC.task.openFileExternal, ({ id, path, mode }) =>
    taskService.openFileExternal(id, path, mode),
  );
  handle(IPC.task.writeFile, ({ id, path, content }) => taskService.writeFile(id, path, content));
  handle(IPC.task.createDirectory, ({ id, path }) => taskService.createDirectory(id, path));
  handle(IPC.task.deleteFile, ({ id, path }) => taskService.deleteFile(id, path));
  handle(IPC.task.renameFile, ({ id, oldPath, newPath }) =>
    taskService.renameFile(id, oldPath, newPath),
  );
  handle(IPC.task.copyEntry, ({ id, path, targetDir }) =>
    taskService.copyEntry(id, path, targetDir),
  );
  handle(IPC.task.moveEntry, ({ id, path, targetDir }) =>
    taskService.moveEntry(id, path, targetDir),
  );
  handle(IPC.task.terminalRun, ({ id, command }) => taskService.terminalRun(id, command));
}

/** For operations that answer nothing: the window learns which record they were about. */
function andAnswerId(operation: (id: string) => unknown) {
  return async ({ id }: { id: string }) => {
    // Awaited so that a rejected operation fails the call instead of answering with an `id`. With
    // { id: 't1' } the answer is { id: 't1' }, whatever the operation returned.
    await operation(id);
    return { id };
  };
}

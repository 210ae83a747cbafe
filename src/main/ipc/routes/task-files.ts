/*
 * Gives the window access to the files of a task: browsing, reading, changing and opening them,
 * and running a command. The id picks the task and the paths go on unchanged, so checks on them
 * are not made here. Opening project code is the exception, as it takes a path without a task.
 */
import * as channels from '#shared/channels/task-files';

import { taskService } from '../../task-commands/task-service';
import { openFolderIn } from '../../window/workspace-window';
import { workspaceWatcher } from '../../workspaces/workspace-watcher';
import { routesFor } from '../handle';

export const taskFilesRoutes = routesFor(channels, {
  openWorkspace: ({ id }) => taskService.openWorkspace(id),
  openFileExternal: ({ id, path, mode }) => taskService.openFileExternal(id, path, mode),
  // Takes the window from the context of the call, the second argument of a handler.
  openProjectCode: ({ path }, { window }) => openFolderIn(window, path),
  tree: ({ id }) => {
    // Comes before the tree is read: in the other order, a change between the two could go
    // unnoticed.
    workspaceWatcher.ensure(id);
    return taskService.tree(id);
  },
  treeChildren: ({ id, path }) => taskService.treeChildren(id, path),
  fileIndex: ({ id }) => taskService.fileIndex(id),
  readFile: ({ id, path, encoding }) => taskService.readFile(id, path, encoding),
  writeFile: ({ id, path, content, ...options }) =>
    taskService.writeFile(id, path, content, options),
  createDirectory: ({ id, path }) => taskService.createDirectory(id, path),
  deleteFile: ({ id, path, toTrash }) => taskService.deleteFile(id, path, toTrash),
  renameFile: ({ id, oldPath, newPath }) => taskService.renameFile(id, oldPath, newPath),
  copyEntry: ({ id, path, targetDir }) => taskService.copyEntry(id, path, targetDir),
  moveEntry: ({ id, path, targetDir }) => taskService.moveEntry(id, path, targetDir),
  terminalRun: ({ id, command }) => taskService.terminalRun(id, command),
});

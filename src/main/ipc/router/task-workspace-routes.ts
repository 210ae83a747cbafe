/*
 * Spreads the channels around the workspace of a task over the services for chat, refinement,
 * runs, folders, search and export. Where an input has many options, the handler takes out the
 * fields that the service wants by position and passes the rest as one object, so a new option in
 * the contract reaches the service without a change here.
 */
import { IPC } from '#shared/channels';

import { exportService } from '../../documents/export-service';
import { folderService } from '../../tasks/folder-service';
import { gitSearchService } from '../../tasks/git-search-service';
import { refineService } from '../../tasks/refine-service';
import { runService } from '../../tasks/run-service';
import { taskService } from '../../tasks/task-service';
import { cancelVibeSession, vibeAgenticService } from '../../tasks/vibe-agentic-service';
import { handle } from '../handle';

/** Chats with the agent about a workspace, runs of its output, search and exports. */
export function registerTaskWorkspaceRoutes(): void {
  handle(IPC.task.vibeHistory, ({ id }) => taskService.vibeHistory(id));
  handle(IPC.task.vibeSave, ({ id, role, content }) => taskService.vibeSave(id, role, content));
  handle(IPC.task.vibeClear, ({ id }) => taskService.vibeClear(id));
  handle(IPC.task.vibeMemory, ({ id }) => taskService.vibeMemory(id));
  handle(IPC.task.vibeMemoryUpdate, ({ id, memory }) => taskService.vibeMemoryUpdate(id, memory));
  // Two ids with different roles: `id` is the one the other memory calls take, and `taskId` picks
  // what to delete under it.
  handle(IPC.task.vibeMemoryDelete, ({ id, taskId }) => taskService.vibeMemoryDelete(id, taskId));
  handle(IPC.task.vibeCancel, ({ id }) => {
    // The return value is dropped, so the answer is the same whether or not a session was there to
    // cancel.
    cancelVibeSession(id);
    return { ok: true };
  });
  handle(IPC.task.vibeAgentic, ({ id, ...request }) => vibeAgenticService.run(id, request));
  handle(IPC.task.refine, ({ id, ...request }) => refineService.refine(id, request));

  handle(IPC.task.run, ({ id }) => runService.run(id));
  handle(IPC.task.stopRun, ({ id }) => runService.stop(id));
  // One channel serves two questions. With an `id` the answer is the status of that run; without
  // one, or with an empty one, it is the list of runs.
  handle(IPC.task.runStatus, ({ id }) => (id ? runService.status(id) : runService.list()));

  handle(IPC.task.selectFolder, () => folderService.select());
  handle(IPC.task.recentFolders, () => folderService.recent());
  handle(IPC.task.removeRecentFolder, ({ path }) => folderService.forget(path));
  handle(IPC.task.clearRecentFolders, () => folderService.clearRecents());

  handle(IPC.task.exportOutput, ({ id, target, previewFormat, outputPath }) =>
    exportService.exportTaskOutput(id, target, previewFormat, outputPath),
  );
  handle(IPC.task.exportSnapshot, ({ id, format }) => exportService.exportTaskSnapshot(id, format));

  handle(IPC.task.search, ({ id, query, ...options }) =>
    gitSearchService.search(id, query, options),
  );
  // The replacement goes by position and is thereby kept out of the options, which otherwise match
  // those of a search.
  handle(IPC.task.replaceAll, ({ id, query, replacement, ...options }) =>
    gitSearchService.replaceAll(id, query, replacement, options),
  );
}

/*
 * Turns calls from screens into requests over one injected IPC client and hands the answer, or the
 * rejection, straight back to the caller. `TaskStore` extends the class, so screens reach these
 * commands and the task state through one object, and both share the same client. Nothing here
 * touches that state: what a command changes about a task shows up there through the events that
 * the store listens to, or when it loads again. An optional argument left out mostly travels as
 * undefined, which leaves the default to the receiver. The order of calls is up to the caller, as
 * no member waits for another.
 */
import { inject } from '@angular/core';

import { IPC } from '#shared/channels';
import type { InputOf } from '#shared/commands/commands';

import { IpcClient } from './ipc-client';

/**
 * Derived from the command's input, so a field added there can be passed here at once. `id` and
 * `query` are left out because they are arguments of their own, and the later spread of the
 * options must not replace them.
 */
type SearchOptions = Omit<InputOf<typeof IPC.task.search>, 'id' | 'query'>;
type ReplaceOptions = Omit<InputOf<typeof IPC.task.replaceAll>, 'id' | 'query' | 'replacement'>;
/**
 * Picked rather than omitted: a further field of the command stays out of reach of `writeFile`
 * until it is named here.
 */
type SaveOptions = Pick<InputOf<typeof IPC.task.writeFile>, 'encoding' | 'isNew'>;
type MemoryInput = InputOf<typeof IPC.task.vibeMemoryUpdate>['memory'];

/**
 * What screens do in the workspace of a task: each member sends one command and keeps nothing. `id`
 * names the task. Paths are relative to its workspace, and those that git is given to the repository.
 */
export abstract class TaskWorkspaceCommands {
  /**
   * `inject` runs while the instance is being built, so a subclass can only be created in an
   * injection context. The field is set once `super()` returns, which is why the constructor of
   * `TaskStore` can subscribe to events with it.
   */
  protected readonly ipc = inject(IpcClient);

  /**
   * Members are arrow functions held by the instance, so they keep `this` when a screen passes
   * them on as callbacks. The price is that a subclass cannot reach them through `super`. This one
   * drops the answer and tells only that the command went through.
   */
  openWorkspace = async (id: string): Promise<void> => {
    await this.ipc.invoke(IPC.task.openWorkspace, { id });
  };
  /** Null when the user cancelled. */
  selectFolder = async () => (await this.ipc.invoke(IPC.task.selectFolder))?.path ?? null;
  /**
   * The list of folders belongs to no task, hence no `id` in these three.
   */
  recentFolders = () => this.ipc.invoke(IPC.task.recentFolders);
  removeRecentFolder = (path: string) => this.ipc.invoke(IPC.task.removeRecentFolder, { path });
  clearRecentFolders = () => this.ipc.invoke(IPC.task.clearRecentFolders);

  tree = (id: string) => this.ipc.invoke(IPC.task.tree, { id });
  treeChildren = (id: string, path: string) => this.ipc.invoke(IPC.task.treeChildren, { id, path });
  fileIndex = (id: string) => this.ipc.invoke(IPC.task.fileIndex, { id });
  readFile = (id: string, path: string, encoding?: string) =>
    this.ipc.invoke(IPC.task.readFile, { id, path, encoding });
  /**
   * The default is filled in here, so the command gets a mode even when the caller names none.
   */
  openFileExternal = (id: string, path: string, mode: 'open' | 'reveal' = 'open') =>
    this.ipc.invoke(IPC.task.openFileExternal, { id, path, mode });
  /** `encoding` is the one that the text was read with, `isNew` refuses to replace a file. */
  writeFile = (id: string, path: string, content: string, options?: SaveOptions) =>
    this.ipc.invoke(IPC.task.writeFile, { id, path, content, ...options });
  createDirectory = (id: string, path: string) =>
    this.ipc.invoke(IPC.task.createDirectory, { id, path });
  /**
   * Without `toTrash` this side makes no choice between trash and removal; a caller that depends
   * on one has to pass it.
   */
  deleteFile = (id: string, path: string, toTrash?: boolean) =>
    this.ipc.invoke(IPC.task.deleteFile, { id, path, toTrash });
  /**
   * Takes two whole paths, such as `src/a.ts` and `src/b.ts`, while `copyEntry` and `moveEntry`
   * take the folder to put the entry in, such as `lib`.
   */
  renameFile = (id: string, oldPath: string, newPath: string) =>
    this.ipc.invoke(IPC.task.renameFile, { id, oldPath, newPath });
  copyEntry = (id: string, path: string, targetDir: string) =>
    this.ipc.invoke(IPC.task.copyEntry, { id, path, targetDir });
  moveEntry = (id: string, path: string, targetDir: string) =>
    this.ipc.invoke(IPC.task.moveEntry, { id, path, targetDir });

  terminalRun = (id: string, command: string) =>
    this.ipc.invoke(IPC.task.terminalRun, { id, command });
  terminalCreate = (id: string) => this.ipc.invoke(IPC.terminal.create, { id });
  /**
   * `data` goes out as it is: no line break is added, so a caller that wants a line entered
   * includes it.
   */
  terminalWrite = (id: string, terminalId: string, data: string) =>
    this.ipc.invoke(IPC.terminal.write, { id, terminalId, data });
  terminalResize = (id: string, terminalId: string, cols: number, rows: number) =>
    this.ipc.invoke(IPC.terminal.resize, { id, terminalId, cols, rows });
  terminalBusy = (id: string, terminalId: string) =>
    this.ipc.invoke(IPC.terminal.busy, { id, terminalId });
  terminalKill = (id: string, terminalId: string) =>
    this.ipc.invoke(IPC.terminal.kill, { id, terminalId });

  vibeHistory = (id: string) => this.ipc.invoke(IPC.task.vibeHistory, { id });
  vibeSave = (id: string, role: 'user' | 'assistant', content: string) =>
    this.ipc.invoke(IPC.task.vibeSave, { id, role, content });
  vibeClear = (id: string) => this.ipc.invoke(IPC.task.vibeClear, { id });
  /**
   * Leaves the progress in `refineByTask` alone; that changes through the store's events, its own
   * requests or `clearRefine`.
   */
  vibeCancel = (id: string) => this.ipc.invoke(IPC.task.vibeCancel, { id });
  vibeMemory = (id: string) => this.ipc.invoke(IPC.task.vibeMemory, { id });
  vibeMemoryUpdate = (id: string, memory: MemoryInput) =>
    this.ipc.invoke(IPC.task.vibeMemoryUpdate, { id, memory });
  /** Here `id` names the memory. */
  vibeMemoryDelete = (id: string, taskId: string) =>
    this.ipc.invoke(IPC.task.vibeMemoryDelete, { id, taskId });

  search = (id: string, query: string, options?: SearchOptions) =>
    this.ipc.invoke(IPC.task.search, { id, query, ...options });
  /**
   * Remembers nothing of an earlier `search`: to replace by the same rules, pass the same options
   * again.
   */
  replaceAll = (id: string, query: string, replacement: string, options?: ReplaceOptions) =>
    this.ipc.invoke(IPC.task.replaceAll, { id, query, replacement, ...options });

  gitRepositories = (id: string) => this.ipc.invoke(IPC.git.repositories, { id });
  gitStatus = (id: string, repoPath?: string) => this.ipc.invoke(IPC.git.status, { id, repoPath });
  /** Of all repositories. `files` have to be in it; the answer names the ones that are not. */
  gitSnapshot = (id: string, files?: string[]) => this.ipc.invoke(IPC.git.snapshot, { id, files });
  /** With a path, that file alone. */
  gitRestore = (id: string, commit: string, path?: string) =>
    this.ipc.invoke(IPC.git.restore, { id, commit, path });
  gitInit = (id: string, repoPath?: string) => this.ipc.invoke(IPC.git.init, { id, repoPath });
  /**
   * With `repoPath` set to `packages/app`, the file `packages/app/src/a.ts` is given as
   * `src/a.ts`.
   */
  gitStage = (id: string, path: string, repoPath?: string) =>
    this.ipc.invoke(IPC.git.stage, { id, path, repoPath });
  gitUnstage = (id: string, path: string, repoPath?: string) =>
    this.ipc.invoke(IPC.git.unstage, { id, path, repoPath });
  gitCommit = (id: string, message: string, repoPath?: string) =>
    this.ipc.invoke(IPC.git.commit, { id, message, repoPath });
  /**
   * `sinceCommit` comes after `repoPath`, so pass undefined for the latter to set it alone.
   * `snapshotDiff` uses the same channel, but with a path relative to the workspace.
   */
  gitDiff = (id: string, path: string, repoPath?: string, sinceCommit?: boolean) =>
    this.ipc.invoke(IPC.git.diff, { id, path, repoPath, sinceCommit });
  /** What has changed in a file of the workspace since a snapshot. */
  snapshotDiff = (id: string, snapshot: string, path: string) =>
    this.ipc.invoke(IPC.git.diff, { id, path, snapshot });
  gitPull = (id: string, repoPath?: string) => this.ipc.invoke(IPC.git.pull, { id, repoPath });
  gitPush = (id: string, repoPath?: string) => this.ipc.invoke(IPC.git.push, { id, repoPath });
  gitFetch = (id: string, repoPath?: string) => this.ipc.invoke(IPC.git.fetch, { id, repoPath });
  gitClone = (id: string, repoUrl: string, repoPath?: string) =>
    this.ipc.invoke(IPC.git.clone, { id, repoUrl, repoPath });
  gitMerge = (id: string, branch: string, repoPath?: string) =>
    this.ipc.invoke(IPC.git.merge, { id, branch, repoPath });
  /**
   * The caller keeps count of the pages: with a `limit` of 20, the third page has a `skip` of 40.
   */
  gitHistory = (id: string, limit?: number, skip?: number, repoPath?: string) =>
    this.ipc.invoke(IPC.git.history, { id, limit, skip, repoPath });
  gitStageAll = (id: string, repoPath?: string) =>
    this.ipc.invoke(IPC.git.stageAll, { id, repoPath });
  gitUnstageAll = (id: string, repoPath?: string) =>
    this.ipc.invoke(IPC.git.unstageAll, { id, repoPath });
  gitBranches = (id: string, repoPath?: string) =>
    this.ipc.invoke(IPC.git.branches, { id, repoPath });
  gitCheckoutBranch = (id: string, branch: string, repoPath?: string) =>
    this.ipc.invoke(IPC.git.checkoutBranch, { id, branch, repoPath });
  gitCreateBranch = (id: string, branch: string, checkout: boolean, repoPath?: string) =>
    this.ipc.invoke(IPC.git.createBranch, { id, branch, checkout, repoPath });
  gitSync = (id: string, repoPath?: string) => this.ipc.invoke(IPC.git.sync, { id, repoPath });
  gitDiscard = (id: string, path: string, repoPath?: string) =>
    this.ipc.invoke(IPC.git.discard, { id, path, repoPath });
  gitAmend = (id: string, message: string, repoPath?: string) =>
    this.ipc.invoke(IPC.git.amend, { id, message, repoPath });
  gitStash = (id: string, repoPath?: string) => this.ipc.invoke(IPC.git.stash, { id, repoPath });
  gitStashPop = (id: string, repoPath?: string) =>
    this.ipc.invoke(IPC.git.stashPop, { id, repoPath });

  /** The latest runs of agents for a task, and one run with all that happened in it. */
  observabilityRuns = (taskId: string) =>
    this.ipc.invoke(IPC.project.observabilityScopeRuns, {
      scopeType: 'task',
      scopeId: taskId,
      limit: 20,
    });
  observabilityRun = (runId: string) => this.ipc.invoke(IPC.project.observabilityRun, { runId });
}

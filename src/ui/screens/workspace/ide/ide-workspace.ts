import { DestroyRef, Injectable, computed, inject, signal } from '@angular/core';

import { IPC_EVENTS } from '#shared/channels';
import type {
  GitDiff,
  GitDiffLine,
  GitFileStatus,
  GitRepository,
  GitStatus,
} from '#shared/records/git';
import type { WorkspaceTreeNode } from '#shared/records/workspace';

import { failureText } from '../../../services/failure-text';
import { IpcClient } from '../../../services/ipc-client';
import { LatestRequest } from '../../../services/latest-request';
import { TaskStore } from '../../../services/task-store';
import { repositoryOf } from './repository-of';

/** How long a burst of changes has to be over before the tree is read again, in milliseconds. */
const AFTER_STEP = 600;
const AFTER_CHANGE = 250;
/** Nobody is shown a loading tree for longer. */
const LONGEST_LOADING = 8000;

const NO_DIFF: GitDiff = { diffLines: [], originalContent: '', modifiedContent: '' };

/** What the panels of one workspace view share: its files, the change that is shown, and git. */
@Injectable()
export class IdeWorkspaceService {
  private readonly tasks = inject(TaskStore);
  private readonly ipc = inject(IpcClient);
  private readonly owner = inject(DestroyRef);
  private readonly diffRequest = new LatestRequest();
  private taskId = '';
  private reload: ReturnType<typeof setTimeout> | undefined;

  private readonly state = {
    tree: signal<readonly WorkspaceTreeNode[]>([]),
    treeTruncated: signal(false),
    missingFolder: signal(''),
    treeLoading: signal(false),
    activePath: signal<string | null>(null),
    activeDiffPath: signal<string | null>(null),
    diffSince: signal<string | undefined>(undefined),
    diff: signal(NO_DIFF),
    diffLoading: signal(false),
    diffError: signal(''),
    gitChanges: signal<readonly GitFileStatus[]>([]),
    gitStaged: signal<readonly GitFileStatus[]>([]),
    hasGit: signal(false),
    repos: signal<readonly GitRepository[]>([]),
    treeLoads: signal(0),
  };

  /** The top level of the workspace folder. */
  readonly tree = this.state.tree.asReadonly();
  readonly treeTruncated = this.state.treeTruncated.asReadonly();
  readonly treeLoading = this.state.treeLoading.asReadonly();
  /** The workspace folder, when it is not there any more. */
  readonly missingFolder = this.state.missingFolder.asReadonly();

  /** The file that the editor shows. */
  readonly activePath = this.state.activePath.asReadonly();
  /** The line that the editor is to show, for whoever opens a file at a place. */
  readonly focusLine = signal<number | null>(null);

  /** The file whose changes show in place of the editor. */
  readonly activeDiffPath = this.state.activeDiffPath.asReadonly();
  /** The snapshot that they are shown since; without one, git's own state counts. */
  readonly diffSince = this.state.diffSince.asReadonly();
  readonly activeDiffOriginal = computed(() => this.state.diff().originalContent);
  readonly activeDiffModified = computed(() => this.state.diff().modifiedContent);
  readonly diffLines = computed<readonly GitDiffLine[]>(() => this.state.diff().diffLines);
  readonly diffLoading = this.state.diffLoading.asReadonly();
  readonly diffError = this.state.diffError.asReadonly();

  readonly gitChanges = this.state.gitChanges.asReadonly();
  readonly gitStaged = this.state.gitStaged.asReadonly();
  /** A file that is staged and has changed since counts twice. */
  readonly gitChangesCount = computed(() => this.gitChanges().length + this.gitStaged().length);
  readonly hasGit = this.state.hasGit.asReadonly();
  readonly repos = this.state.repos.asReadonly();

  /** Both count the trees that were read: then git and the open files are read again too. */
  readonly gitRefreshRequest = this.state.treeLoads.asReadonly();
  readonly reloadEditorRequest = this.state.treeLoads.asReadonly();

  constructor() {
    this.owner.onDestroy(() => clearTimeout(this.reload));
  }

  /** Follows the workspace of the task as long as the view lives. */
  init(taskId: string): void {
    this.taskId = taskId;
    this.owner.onDestroy(
      this.ipc.on(IPC_EVENTS.stepUpdated, (step) => {
        if (step?.taskId === taskId) this.scheduleTreeReload();
      }),
    );
    this.owner.onDestroy(
      this.ipc.on(IPC_EVENTS.workspaceChanged, (change) => {
        if (change?.taskId === taskId) this.scheduleTreeReload(AFTER_CHANGE);
      }),
    );
    void this.loadRepositories();
  }

  async loadRepositories(): Promise<void> {
    if (!this.taskId) return;
    const repos = await this.tasks.gitRepositories(this.taskId).catch(() => this.repos());
    const pathsOf = (list: readonly GitRepository[]) => list.map(({ path }) => path).join('\n');
    // Whoever follows them asks git again when they change.
    if (pathsOf(repos) !== pathsOf(this.repos())) this.state.repos.set(repos);
  }

  /** Reads the tree once, the delay after the last call. */
  scheduleTreeReload(delay = AFTER_STEP): void {
    clearTimeout(this.reload);
    this.reload = setTimeout(() => void this.reloadTree(), delay);
  }

  /** A tree that can't be read leaves the one that is there. */
  async reloadTree(): Promise<void> {
    if (!this.taskId) return;
    this.state.treeLoading.set(true);
    const longEnough = setTimeout(() => this.state.treeLoading.set(false), LONGEST_LOADING);
    try {
      const { nodes, truncated, missingFolder = '' } = await this.tasks.tree(this.taskId);
      this.state.tree.set(nodes);
      this.state.treeTruncated.set(truncated);
      this.state.missingFolder.set(missingFolder);
      this.state.treeLoads.update((count) => count + 1);
    } catch {
      // The next change on disk, or the user, tries again.
    } finally {
      clearTimeout(longEnough);
      this.state.treeLoading.set(false);
    }
  }

  /** Shows what has changed in the file, also since a snapshot. Of several calls the last one counts. */
  async openDiff(path: string, since?: string): Promise<void> {
    const isLatest = this.diffRequest.begin();
    this.state.activePath.set(null);
    this.focusLine.set(null);
    this.state.activeDiffPath.set(path);
    this.state.diffSince.set(since);
    this.state.diffLoading.set(true);
    this.state.diffError.set('');
    try {
      const diff = await this.readDiff(path);
      if (isLatest()) this.state.diff.set(diff);
    } catch (error) {
      if (!isLatest()) return;
      this.state.diff.set(NO_DIFF);
      this.state.diffError.set(failureText(error, 'The changes of this file could not be read.'));
    } finally {
      if (isLatest()) this.state.diffLoading.set(false);
    }
  }

  /** Leaves the changes for the file that is given. */
  closeDiff(path: string | null): void {
    this.diffRequest.begin();
    this.state.activeDiffPath.set(null);
    this.state.diff.set(NO_DIFF);
    this.state.diffLoading.set(false);
    this.state.diffError.set('');
    if (path !== null) this.state.activePath.set(path);
  }

  clearDiff(): void {
    this.closeDiff(null);
    this.focusLine.set(null);
  }

  onEditorActivePathChange(path: string | null): void {
    this.state.activePath.set(path);
  }

  onGitStatusChange({ changes, staged, hasGit }: Partial<GitStatus>): void {
    this.state.gitChanges.set(changes ?? []);
    this.state.gitStaged.set(staged ?? []);
    if (hasGit !== undefined) this.state.hasGit.set(hasGit);
    void this.refreshDiff();
    // A run may have cloned one meanwhile.
    void this.loadRepositories();
  }

  private async readDiff(path: string): Promise<GitDiff> {
    const since = this.diffSince();
    if (since) {
      const diff = await this.tasks.snapshotDiff(this.taskId, since, path).catch(() => undefined);
      if (diff) return diff;
      // Old snapshots are cleared away.
      if (since === this.diffSince()) this.state.diffSince.set(undefined);
    }
    const { repoPath, relativePath } = repositoryOf(path, this.repos());
    const isIn = (files: readonly GitFileStatus[]) => files.some((file) => file.path === path);
    // Where all of it is staged, nothing has changed since.
    const sinceCommit = (isIn(this.gitStaged()) && !isIn(this.gitChanges())) || undefined;
    return this.tasks.gitDiff(this.taskId, relativePath, repoPath || undefined, sinceCommit);
  }

  /**
   * Follows a file that is written while its changes are in view. Those that are staged meanwhile
   * stay there to be read.
   */
  private async refreshDiff(): Promise<void> {
    const path = this.activeDiffPath();
    if (path === null || this.diffLoading()) return;
    const isLatest = this.diffRequest.begin();
    const diff = await this.readDiff(path).catch(() => undefined);
    if (!diff || !isLatest() || diff.modifiedContent === this.activeDiffModified()) return;
    this.state.diffError.set('');
    this.state.diff.set(diff);
  }
}

import { Injectable, computed, inject, signal } from '@angular/core';

import type { GitFileStatus, GitHistory, GitRepository, GitStatus } from '#shared/records/git';

import { LatestRequest } from '../../../../services/latest-request';
import { TaskStore } from '../../../../services/task-store';

const NO_HISTORY: GitHistory = { commits: [], hasMore: false };
const NO_STATUS: GitStatus = { hasGit: false, changes: [], staged: [] };

/** The repositories of a workspace, and all that is known of the one that is selected. */
@Injectable()
export class RepositoryView {
  private readonly tasks = inject(TaskStore);
  private readonly statusRequest = new LatestRequest();
  private readonly historyRequest = new LatestRequest();
  private readonly branchRequest = new LatestRequest();

  private readonly state = {
    taskId: signal(''),
    repos: signal<readonly GitRepository[]>([]),
    selectedPath: signal(''),
    status: signal<GitStatus | null>(null),
    history: signal(NO_HISTORY),
    historyLoadingMore: signal(false),
    currentBranch: signal(''),
    allBranches: signal<readonly string[]>([]),
    hasOrigin: signal(false),
    repoBranches: signal<ReadonlyMap<string, string>>(new Map()),
  };

  readonly repos = this.state.repos.asReadonly();
  /** The one that the user chose, or else the first. */
  readonly selectedRepo = computed(
    () => this.repos().find(({ path }) => path === this.state.selectedPath()) ?? this.repos()[0],
  );
  /** Null until the repository was asked for the first time. */
  readonly status = this.state.status.asReadonly();
  readonly gitChanges = computed(() => this.status()?.changes ?? []);
  readonly gitStaged = computed(() => this.status()?.staged ?? []);
  /** A merge or a rebase that a commit finishes. */
  readonly underWay = computed(() => this.status()?.underWay);
  readonly hasConflicts = computed(() =>
    this.gitChanges().some(({ status }) => status === 'conflicted'),
  );
  readonly gitCommits = computed(() => this.state.history().commits);
  readonly historyHasMore = computed(() => this.state.history().hasMore);
  readonly historyLoadingMore = this.state.historyLoadingMore.asReadonly();
  readonly currentBranch = this.state.currentBranch.asReadonly();
  readonly allBranches = this.state.allBranches.asReadonly();
  /** There is a remote repository to push to. */
  readonly hasOrigin = this.state.hasOrigin.asReadonly();
  /** The current branch of each repository. */
  readonly repoBranches = this.state.repoBranches.asReadonly();

  get taskId(): string {
    return this.state.taskId();
  }

  /** What commands say for the repository; the workspace folder itself is not named. */
  get repoPath(): string | undefined {
    return this.selectedRepo()?.path || undefined;
  }

  open(taskId: string): void {
    this.state.taskId.set(taskId);
  }

  /** Until the repository has answered nothing shows: what is clicked on belongs to the selected one. */
  select(path: string): void {
    if (path === this.selectedRepo()?.path) return;
    this.state.selectedPath.set(path);
    this.state.status.set(null);
    this.state.history.set(NO_HISTORY);
    this.state.currentBranch.set('');
    this.state.allBranches.set([]);
  }

  /** The place of a file of the repository in the workspace. */
  inWorkspace(path: string): string {
    return this.repoPath ? `${this.repoPath}/${path}` : path;
  }

  async refreshRepositories(): Promise<void> {
    const repos = await this.tasks.gitRepositories(this.taskId).catch(() => this.repos());
    this.state.repos.set(repos);
    if (repos.length < 2) return;
    const branches = await Promise.all(
      repos.map(async ({ path }) => {
        const answer = await this.tasks
          .gitBranches(this.taskId, path || undefined)
          .catch(() => null);
        return [path, answer?.current ?? ''] as const;
      }),
    );
    this.state.repoBranches.set(new Map(branches));
  }

  /** Answers the status with the places of the files in the workspace, or nothing when outdated. */
  async refreshStatus(): Promise<GitStatus | undefined> {
    const isLatest = this.begin(this.statusRequest);
    const status = await this.tasks.gitStatus(this.taskId, this.repoPath).catch(() => NO_STATUS);
    if (!isLatest()) return undefined;
    this.state.status.set(status);
    const place = (file: GitFileStatus) => ({ ...file, path: this.inWorkspace(file.path) });
    return {
      hasGit: status.hasGit,
      changes: status.changes.map(place),
      staged: status.staged.map(place),
    };
  }

  async refreshBranches(): Promise<void> {
    const isLatest = this.begin(this.branchRequest);
    const { repoPath } = this;
    const answer = await this.tasks.gitBranches(this.taskId, repoPath).catch(() => null);
    if (!isLatest() || !answer) return;
    this.state.currentBranch.set(answer.current);
    this.state.allBranches.set(answer.branches);
    this.state.hasOrigin.set(answer.hasOrigin);
    this.state.repoBranches.update((known) => new Map(known).set(repoPath ?? '', answer.current));
  }

  /** Loads the first page. Without news, what was loaded so far stays, unless the user asks. */
  async refreshHistory(isWanted = false): Promise<void> {
    const isLatest = this.begin(this.historyRequest);
    const history = await this.tasks
      .gitHistory(this.taskId, undefined, undefined, this.repoPath)
      .catch(() => NO_HISTORY);
    const isSame = history.commits[0]?.hash === this.gitCommits()[0]?.hash;
    if (isLatest() && (isWanted || !isSame)) this.state.history.set(history);
  }

  async loadMoreHistory(): Promise<void> {
    if (this.historyLoadingMore()) return;
    const isLatest = this.begin(this.historyRequest);
    const loaded = this.gitCommits();
    this.state.historyLoadingMore.set(true);
    try {
      const more = await this.tasks.gitHistory(
        this.taskId,
        undefined,
        loaded.length,
        this.repoPath,
      );
      if (!isLatest()) return;
      this.state.history.set({ ...more, commits: [...loaded, ...more.commits] });
    } finally {
      this.state.historyLoadingMore.set(false);
    }
  }
  /** An answer counts until another one is asked for, or another repository is selected. */
  private begin(request: LatestRequest): () => boolean {
    const isLatest = request.begin();
    const { repoPath } = this;
    return () => isLatest() && repoPath === this.repoPath;
  }
}

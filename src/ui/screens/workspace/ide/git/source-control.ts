/*
 * Shows the changes of the repositories in a workspace and starts git operations on them. The
 * state lives in `RepositoryView` and the operations in `SourceControlWork`; both are provided
 * here, so each panel has its own pair. A new task, another selected repository and the callback
 * given to `work.after` all lead to `refresh()`, which reads everything again and emits the
 * status. Rows carry paths relative to their repository, which become places in the workspace
 * before they are emitted.
 */
import {
  Component,
  computed,
  effect,
  inject,
  input,
  output,
  signal,
  untracked,
} from '@angular/core';

import type { GitFileStatus, GitStatus } from '#shared/records/git';

import { IconComponent } from '../../../../kit/icon/icon';
import { IconButtonComponent } from '../../../../kit/icon/icon-button';
import { ActionMenuComponent } from '../../../../kit/menu/action-menu';
import type { ActionMenuItem } from '../../../../kit/menu/menu-entries';
import { LoaderComponent } from '../../../../kit/small/loader';
import { BranchBarComponent } from './branch-bar';
import { ChangeListComponent } from './change-list';
import { CommitListComponent } from './commit-list';
import type { OperationName } from './git-operations';
import { RepositoryView } from './repository-view';
import { SourceControlWork } from './source-control-work';

/**
 * Narrows the id to the names of operations, so an entry found in the menu can go to `work.run`
 * without a cast.
 */
type GitMenuItem = ActionMenuItem & { readonly id: OperationName };

/** What has changed in the repositories of a workspace, and all that git does with it. */
@Component({
  selector: 'qx-ide-git-panel',
  imports: [
    ActionMenuComponent,
    BranchBarComponent,
    ChangeListComponent,
    CommitListComponent,
    IconButtonComponent,
    IconComponent,
    LoaderComponent,
  ],
  providers: [RepositoryView, SourceControlWork],
  templateUrl: './source-control.html',
  styleUrls: ['../panel.css', './source-control.css'],
})
export class IdeSourceControlComponent {
  readonly taskId = input.required<string>();
  /** The workspace folder, when it is not there any more. */
  readonly missingFolder = input('');
  /** The file whose changes are shown, as its place in the workspace. */
  readonly activeDiffPath = input<string | null>(null);
  readonly openDiff = output<string>();
  /** A conflict is solved in the file itself. */
  readonly openFile = output<string>();
  readonly gitStatusChange = output<Partial<GitStatus>>();

  protected readonly view = inject(RepositoryView);
  protected readonly work = inject(SourceControlWork);
  protected readonly repoListExpanded = signal(true);
  protected readonly showRepoList = computed(() => this.view.repos().length > 1);
  /**
   * A message of blanks counts as none: with "  " and two staged files this is false. While
   * something like a merge is under way, neither message nor staged files are needed, but
   * conflicts must be solved.
   */
  protected readonly canCommit = computed(
    () =>
      !this.work.activeOperation() &&
      (this.view.underWay()
        ? !this.view.hasConflicts()
        : this.work.message().trim() !== '' && this.view.gitStaged().length > 0),
  );
  protected readonly menu = computed((): readonly GitMenuItem[] => [
    { id: 'pull', label: 'Pull' },
    { id: 'push', label: 'Push' },
    { id: 'sync', label: 'Sync (Pull & Push)' },
    { id: 'fetch', label: 'Fetch' },
    { id: 'stash', label: 'Stash Changes', startsGroup: true },
    { id: 'stashPop', label: 'Pop Stash' },
    {
      id: 'amend',
      label: 'Amend Last Commit…',
      startsGroup: true,
      disabled: this.view.gitCommits().length === 0,
    },
    { id: 'merge', label: 'Merge Branch…' },
    { id: 'clone', label: 'Clone Repository…', startsGroup: true },
  ]);

  /** At most one runs; whoever asks meanwhile gets the next one. */
  private refreshing: Promise<void> | undefined;
  /**
   * Shared by all who ask during one run: three calls lead to one more read, not three.
   */
  private next: Promise<void> | undefined;

  constructor() {
    this.work.after(() => this.refresh());
    effect(() => {
      const taskId = this.taskId();
      // Untracked, so that signals read while opening don't run the effect again. It has to come
      // before the refresh, which does nothing while the view has no task.
      untracked(() => this.view.open(taskId));
      if (taskId) void this.refresh();
    });
  }

  /** Reads the repositories again, and tells what has changed. */
  refresh(): Promise<void> {
    if (!this.view.taskId) return Promise.resolve();
    if (!this.refreshing) {
      this.refreshing = this.readAll().finally(() => (this.refreshing = undefined));
      return this.refreshing;
    }
    // The running read may have got its status before the change that the caller means, so a fresh
    // one follows. By then `refreshing` is cleared, and the call starts a run instead of queueing
    // again.
    this.next ??= this.refreshing.then(() => {
      this.next = undefined;
      return this.refresh();
    });
    return this.next;
  }

  protected selectRepo(path: string): void {
    // Selected first, so that the refresh reads the new repository.
    this.view.select(path);
    void this.refresh();
  }

  protected runMenuItem(id: string): void {
    // The menu gives a plain string; an id that it doesn't hold does nothing.
    const item = this.menu().find((known) => known.id === id);
    if (item) void this.work.run(item.id);
  }

  /** The arrows go from row to row, through all lists. */
  protected walk(event: KeyboardEvent): void {
    const { currentTarget, target, key } = event;
    if (!(currentTarget instanceof HTMLElement) || (key !== 'ArrowDown' && key !== 'ArrowUp'))
      return;
    event.preventDefault();
    const rows = [...currentTarget.querySelectorAll<HTMLElement>('[data-row]')];
    // When the focus is on no row this is -1: ArrowDown then goes to the first row and ArrowUp
    // nowhere. Past either end there is no row, and the focus stays.
    const here = rows.findIndex((row) => row === target);
    rows[here + (key === 'ArrowDown' ? 1 : -1)]?.focus();
  }

  /**
   * An arrow function, so that it keeps `this` when it is handed on as a value.
   */
  protected isShown = ({ path }: GitFileStatus): boolean =>
    this.view.inWorkspace(path) === this.activeDiffPath();

  /** Another repository inside this one has its own changes. */
  protected showChanges(file: GitFileStatus): void {
    // `lib` in the repository `api` becomes `api/lib`. If a repository is listed at that place, it
    // is selected instead of showing a diff.
    const path = this.view.inWorkspace(file.path);
    if (this.view.repos().some((repo) => repo.path === path)) this.selectRepo(path);
    else if (file.status === 'conflicted') this.openFile.emit(path);
    else this.openDiff.emit(path);
  }

  private async readAll(): Promise<void> {
    // Comes first, since the three reads below are about the repository selected from this list.
    await this.view.refreshRepositories();
    const [status] = await Promise.all([
      this.view.refreshStatus(),
      this.view.refreshBranches(),
      this.view.refreshHistory(),
    ]);
    // Without a status nothing is emitted, and the parent keeps what it was told last.
    if (status) this.gitStatusChange.emit(status);
  }
}

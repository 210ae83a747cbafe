/*
 * Takes the git requests of the panel to TaskStore and reports on them. Operations from the table
 * go through `run`, `busyWith` and `attempt`; branch changes join at `attempt`, while staging and
 * discarding have their own shorter paths. RepositoryView supplies the task, the repository and
 * its state, which the refresh handed to `after` brings up to date once git has answered.
 * Progress, the last note and repositories with unpushed commits are kept here as signals.
 */
import { DestroyRef, Injectable, computed, inject, signal } from '@angular/core';

import type { GitFileStatus, GitOutcome } from '#shared/records/git';

import { failureText } from '../../../../services/failure-text';
import { TaskStore } from '../../../../services/task-store';
import { baseName } from '../../base-name';
import { WorkspaceQuestions } from '../questions';
import { OPERATIONS, type OperationName } from './git-operations';
import { RepositoryView } from './repository-view';

/**
 * The short message in the panel. Failures of `run` and of branch changes appear as an alert
 * instead.
 */
export interface ResultNote {
  readonly kind: 'success' | 'error';
  readonly text: string;
}

/** How long a note stays, in milliseconds. */
const NOTE_TIME = 6000;

/** Runs what the user asks of git, one thing after the other, and tells how it went. */
@Injectable()
export class SourceControlWork {
  private readonly tasks = inject(TaskStore);
  private readonly view = inject(RepositoryView);
  private readonly questions = inject(WorkspaceQuestions);
  private noteTimer: ReturnType<typeof setTimeout> | undefined;
  /** Brings the panel up to date. */
  private refresh: () => Promise<void> = async () => undefined;

  private readonly state = {
    activeOperation: signal<string | null>(null),
    opResult: signal<ResultNote | null>(null),
    /** The repositories with a commit that was not pushed from here. */
    unsynced: signal<ReadonlySet<string | undefined>>(new Set()),
    branchLoading: signal(false),
  };
  /** What git does right now, in words. */
  readonly activeOperation = this.state.activeOperation.asReadonly();
  readonly opResult = this.state.opResult.asReadonly();
  /** The selected repository has a commit that was not pushed from here. */
  readonly pendingSync = computed(() => this.state.unsynced().has(this.view.repoPath));
  /**
   * Set by branch changes, which leave `activeOperation` as it is. The branch bar disables its
   * buttons by it.
   */
  readonly branchLoading = this.state.branchLoading.asReadonly();
  /** The message of the next commit. */
  readonly message = signal('');

  constructor() {
    // A timer still running would otherwise fire after the service is gone.
    inject(DestroyRef).onDestroy(() => clearTimeout(this.noteTimer));
  }

  /**
   * Call this before any work is started: until then the refresh resolves at once, and the checks
   * that follow it would judge by old state.
   */
  after(refresh: () => Promise<void>): void {
    this.refresh = refresh;
  }

  /**
   * Undefined means that the user gave no answer and ends the run. An empty text goes on, which a
   * commit that finishes a merge relies on.
   */
  async run(name: OperationName, given = ''): Promise<void> {
    const operation = OPERATIONS[name];
    const answer = operation.asks ? await this.ask(name) : given;
    if (answer === undefined) return;
    // Read after the question but before the work, so the commit is recorded for the repository it
    // was made in even if another is selected meanwhile.
    const { taskId, repoPath } = this.view;
    if (operation.clearsPendingSync) {
      this.state.unsynced.update(
        (paths) => new Set([...paths].filter((path) => path !== repoPath)),
      );
    }
    // By the time this resolves the view was refreshed, so the conflicts and the remote read below
    // are those after the operation.
    const done = await this.busyWith(operation.busy(answer), operation.failed, () =>
      operation.run(this.tasks, taskId, repoPath, answer),
    );
    if (!done) return;
    // The message is emptied on success alone; after a failed commit the text is still there to
    // try again.
    if (name === 'commit') {
      this.message.set('');
      // A new set, because a signal does not notify when it gets the same object back. An
      // undefined path is a valid member and stands for the workspace folder itself.
      this.state.unsynced.update((paths) => new Set(paths).add(repoPath));
    }
    // In a rebase, finishing one commit can bring up the conflict of the next, so plain success
    // would mislead.
    if (name === 'commit' && this.view.hasConflicts()) {
      this.note({ kind: 'error', text: 'Committed. The next commit meets a conflict as well.' });
      return;
    }
    const { done: text, doneLocally = text } = operation;
    this.note({ kind: 'success', text: this.view.hasOrigin() ? text : doneLocally });
  }

  async commit(): Promise<void> {
    const message = this.message().trim();
    if (this.activeOperation()) return;
    // Comes before the check for an empty message, as a merge or rebase can be finished without
    // one.
    if (this.view.underWay()) return this.finish(message);
    if (!message) return;
    // Files may have been staged in the terminal.
    if (this.view.gitStaged().length === 0) await this.refresh();
    // Asked a second time because the refresh takes a while, and another operation may have begun
    // during it.
    if (this.activeOperation()) return;
    if (this.view.gitStaged().length > 0) return this.run('commit', message);
    const isClean = this.view.gitChanges().length === 0;
    const text = isClean
      ? 'Nothing has changed.'
      : 'Nothing is staged. Stage changes with "+" first.';
    this.note({ kind: 'error', text });
  }

  /** Nothing may be left to stage where a conflict was solved, and git has a message for it. */
  private async finish(message: string): Promise<void> {
    // Conflicts may have been solved outside the panel, so the state is read anew before it is
    // judged.
    await this.refresh();
    if (this.activeOperation()) return;
    if (!this.view.hasConflicts()) return this.run('commit', message);
    this.note({
      kind: 'error',
      text: 'Solve the files marked "!" first, and stage them with "+".',
    });
  }

  async init(): Promise<void> {
    const { taskId, repoPath } = this.view;
    // Success gets no note; a failure is shown as an alert by `attempt`.
    await this.busyWith('Initializing repository…', 'Initialize Failed', () =>
      this.tasks.gitInit(taskId, repoPath),
    );
  }

  /**
   * Arrow functions as fields keep `this` when they are handed on as callbacks.
   */
  stage = (path: string) => this.change((id, repo) => this.tasks.gitStage(id, path, repo));
  unstage = (path: string) => this.change((id, repo) => this.tasks.gitUnstage(id, path, repo));
  stageAll = () => this.change((id, repo) => this.tasks.gitStageAll(id, repo));
  unstageAll = () => this.change((id, repo) => this.tasks.gitUnstageAll(id, repo));

  async discard({ path, status }: GitFileStatus): Promise<void> {
    // Kept from before the question: the path belongs to the repository that was selected at the
    // click.
    const { taskId, repoPath } = this.view;
    const name = `"${baseName(path)}"`;
    const isNew = status === 'untracked';
    const isSure = await this.questions.confirm({
      title: isNew ? 'Delete Untracked File' : 'Discard Changes',
      message: isNew
        ? `Delete ${name}? This file is untracked and will be permanently removed.`
        : `Discard all changes to ${name}? This cannot be undone.`,
      confirmText: isNew ? 'Delete' : 'Discard',
      danger: true,
      icon: isNew ? 'trash' : 'undo',
    });
    if (!isSure) return;
    const label = 'Discarding changes…';
    // Done without `busyWith`, since a failure here becomes a note and not an alert.
    this.state.activeOperation.set(label);
    try {
      const { success, error } = await this.tasks.gitDiscard(taskId, path, repoPath);
      await this.refresh();
      this.note(
        success
          ? { kind: 'success', text: 'Changes discarded.' }
          : { kind: 'error', text: error || 'Discard failed.' },
      );
    } catch (error) {
      this.note({ kind: 'error', text: failureText(error, 'Discard failed.') });
    } finally {
      this.end(label);
    }
  }

  async checkOut(branch: string): Promise<void> {
    if (branch === this.view.currentBranch()) return;
    await this.changeBranch('Checkout Failed', 'Could not checkout branch.', (id, repo) =>
      this.tasks.gitCheckoutBranch(id, branch, repo),
    );
  }

  async createBranch(): Promise<void> {
    const name = await this.questions.prompt({
      title: 'New Branch',
      message: 'Enter a name for the new branch:',
      confirmText: 'Create Branch',
    });
    // A cancelled prompt and an empty name end alike, with nothing done.
    if (!name) return;
    await this.changeBranch('Create Branch Failed', 'Could not create branch.', (id, repo) =>
      this.tasks.gitCreateBranch(id, name, true, repo),
    );
  }

  /** The answer that the operation needs; nothing when the user gives none. */
  private async ask(name: OperationName): Promise<string | undefined> {
    const { asks, failed } = OPERATIONS[name];
    if (!asks) return undefined;
    // Cloning into a folder that already has a repository needs a yes first. A no ends in
    // undefined, as a cancelled prompt does.
    if (name === 'clone' && this.view.status()?.hasGit && !(await this.mayReplaceOrigin())) {
      return undefined;
    }
    const isAmend = name === 'amend';
    // Amending starts from the message of the newest commit, which is the first in the list.
    // Without loaded commits the field has no text to start with.
    return this.questions.prompt({
      ...asks,
      answer: isAmend ? this.view.gitCommits()[0]?.message : undefined,
      isLong: isAmend,
      confirmText: failed.replace(' Failed', ''),
    });
  }

  private mayReplaceOrigin(): Promise<boolean> {
    return this.questions.confirm({
      title: 'Clone into this repository?',
      message:
        'This folder is a git repository already. What you clone is merged into its files, and its "origin" will be the new address.',
      confirmText: 'Continue',
      icon: 'git',
    });
  }

  /** Stages or unstages, which is quick and says nothing unless it fails. */
  private async change(
    work: (taskId: string, repoPath: string | undefined) => Promise<GitOutcome>,
  ): Promise<void> {
    // A reported failure and a thrown one both end as a note, and the refresh follows in either
    // case.
    try {
      const { success, error } = await work(this.view.taskId, this.view.repoPath);
      if (!success) this.note({ kind: 'error', text: error || 'Git could not do this.' });
    } catch (error) {
      this.note({ kind: 'error', text: failureText(error, 'Git could not do this.') });
    }
    await this.refresh();
  }

  private async changeBranch(
    failed: string,
    fallback: string,
    work: (taskId: string, repoPath: string | undefined) => Promise<GitOutcome>,
  ): Promise<void> {
    // Stays set through the refresh, so the branch buttons come back when the new branch is known.
    this.state.branchLoading.set(true);
    try {
      await this.attempt(failed, fallback, () => work(this.view.taskId, this.view.repoPath));
    } finally {
      this.state.branchLoading.set(false);
    }
  }

  private async busyWith(
    label: string,
    failed: string,
    work: () => Promise<GitOutcome>,
  ): Promise<boolean> {
    this.state.activeOperation.set(label);
    try {
      // The `await` matters: without it `finally` would run as soon as the work has started, and
      // the progress text would vanish at once.
      return await this.attempt(failed, 'Unknown error', work);
    } finally {
      this.end(label);
    }
  }

  /** A failure may have changed files too: a conflict does. */
  private async attempt(
    failed: string,
    fallback: string,
    work: () => Promise<GitOutcome>,
  ): Promise<boolean> {
    let reason: string | undefined;
    try {
      const { success, error } = await work();
      // The fallback stands in for an empty error text; otherwise `reason` would be empty and the
      // failure would count as success.
      if (!success) reason = error || fallback;
    } catch (error) {
      reason = failureText(error, fallback);
    }
    await this.refresh();
    // Not waited for, so the progress text ends while the alert is still open.
    if (reason) void this.questions.alert(failed, reason);
    return !reason;
  }

  /** Another operation may have begun meanwhile. */
  private end(label: string): void {
    // If "Fetching…" ends while "Discarding changes…" is showing, the labels differ and the newer
    // one stays.
    this.state.activeOperation.update((current) => (current === label ? null : current));
  }

  private note(note: ResultNote): void {
    // Without this the timer of an earlier note would remove the new one. With notes at 0 and 4
    // seconds, the second would vanish at 6; now it stays until 10.
    clearTimeout(this.noteTimer);
    this.state.opResult.set(note);
    this.noteTimer = setTimeout(() => this.state.opResult.set(null), NOTE_TIME);
  }
}

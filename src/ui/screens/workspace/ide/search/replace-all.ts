/*
 * Runs a replacement over the workspace in stages: a fresh search, a trial, a question to the
 * user, the saving of open files, a second trial, a git snapshot and then the real replacement.
 * The query, new text and options are read once after the search and handed to the later stages.
 * The busy text is also a lock shared by `run` and `undo`: both return at once while it is set,
 * and both empty it at the end. The commit of the snapshot becomes the way back, and each restore
 * swaps it for the commit it reports, so the same method undoes and redoes.
 */
import { Injectable, inject, signal } from '@angular/core';

import type { GitSnapshotOutcome } from '#shared/records/git';
import { counted } from '#shared/text/counted';
import type { WorkspaceReplaceResult } from '#shared/worker-calls/text';

import { failureText } from '../../../../services/failure-text';
import { TaskStore } from '../../../../services/task-store';
import { WorkspaceQuestions } from '../questions';
import { SearchSession } from './search-session';

/** Files that a message names; of more it tells the number. */
const MOST_NAMED = 6;

/**
 * The inputs of one run, held as plain values so that typing in the panel cannot change them
 * between the trial and the real replacement.
 */
interface Replacement {
  readonly query: string;
  readonly replacement: string;
  readonly options: ReturnType<SearchSession['options']>;
}

/** Replaces what was found, once git has what is needed to bring it back. */
@Injectable()
export class ReplaceAll {
  private readonly tasks = inject(TaskStore);
  private readonly session = inject(SearchSession);
  private readonly questions = inject(WorkspaceQuestions);
  /**
   * Only this class writes these signals; the fields below expose them read-only.
   */
  private readonly state = {
    busy: signal(''),
    done: signal(''),
    wayBack: signal(''),
    isUndone: signal(false),
  };

  /** What is being done right now. */
  readonly busy = this.state.busy.asReadonly();
  /**
   * The message about the last success. A run empties it first, so it stays empty when the user
   * declines or nothing is found.
   */
  readonly done = this.state.done.asReadonly();
  /** The snapshot from before the latest replacement; empty without one. */
  readonly wayBack = this.state.wayBack.asReadonly();
  /**
   * Flips with each successful `undo` and goes back to false after a replacement.
   */
  readonly isUndone = this.state.isUndone.asReadonly();

  /** `saveOpenFiles` answers whether nothing unsaved is left that would write old text back. */
  async run(taskId: string, saveOpenFiles: () => Promise<boolean>): Promise<void> {
    // A set busy text means a run or an undo is still going on. A query of spaces alone counts as
    // none.
    if (this.busy() || !this.session.hasQuery()) return;
    this.state.done.set('');
    this.state.wayBack.set('');
    this.state.busy.set('Searching...');
    try {
      // Results that are still there from another search say nothing of what would be replaced.
      if (!(await this.session.search(taskId)) || this.session.results().length === 0) return;
      // What was searched for, whatever is typed meanwhile.
      const wanted = {
        query: this.session.query(),
        replacement: this.session.replacement(),
        options: this.session.options(),
      };
      this.state.busy.set('Counting…');
      const found = await this.tryOut(taskId, wanted);
      // Nothing would change, so the user learns why: the reason for each skipped file, or, if
      // none was skipped, that the new text makes no difference.
      if (found.modifiedFiles.length === 0) {
        const reasons = found.skippedFiles.map(({ path, reason }) => `${path}: ${reason}`);
        void this.questions.alert(
          'Nothing to Replace',
          reasons.length > 0 ? named(reasons) : 'The new text changes none of the files.',
        );
        return;
      }
      if (!(await this.isWanted(found))) return;
      this.state.busy.set('Preparing…');
      // Saving comes before the second trial and the snapshot, so both work on files that already
      // hold the editor's text.
      if (!(await saveOpenFiles())) {
        throw new Error(
          'An open file has changes that could not be saved. Save or close it first.',
        );
      }
      await this.replace(taskId, wanted);
    } catch (error) {
      // The fallback text warns of partial changes because the real replacement also runs inside
      // this try.
      const reason = failureText(error, 'Some files may have been changed already.');
      void this.questions.alert('Replace All Failed', reason);
    } finally {
      // Also reached by the early returns above; without it the lock would stay set and no further
      // run or undo could begin.
      this.state.busy.set('');
    }
  }

  /** Brings all files back to how they were before the replacement, or before that was undone. */
  async undo(taskId: string): Promise<void> {
    const commit = this.wayBack();
    if (!commit || this.busy()) return;
    this.state.busy.set('Undoing…');
    try {
      // With a way back of `abc`, a restore that answers `before: 'def'` makes `def` the next way
      // back, so a second call redoes the replacement. Without `before` the way back becomes empty
      // and further calls return at once.
      const {
        success,
        error,
        before = '',
        left = [],
      } = await this.tasks.gitRestore(taskId, commit);
      if (!success) throw new Error(error);
      this.state.wayBack.set(before);
      // Flipped before the message below is chosen, which reads the new value.
      this.state.isUndone.update((isUndone) => !isUndone);
      this.state.done.set(this.isUndone() ? 'All files are as they were.' : 'Replaced again.');
      if (left.length > 0)
        void this.questions.alert('Some files were left as they are', named(left));
    } catch (error) {
      void this.questions.alert('Not Undone', failureText(error, 'Try again.'));
    } finally {
      this.state.busy.set('');
    }
  }

  /** The list of results may end early, and leaves out what git ignores. */
  private isWanted({ occurrences, modifiedFiles }: WorkspaceReplaceResult): Promise<boolean> {
    const texts = counted(occurrences, 'occurrence');
    const files = counted(modifiedFiles.length, 'file');
    return this.questions.confirm({
      title: 'Replace All',
      message: `Replace ${texts} across ${files}? A git snapshot will be created so you can recover the changes.`,
      confirmText: 'Replace All',
      icon: 'retry',
    });
  }

  private tryOut(taskId: string, { query, replacement, options }: Replacement) {
    // `isTrial` is the only difference from the real call in `replace`, so both work from the same
    // query, text and options.
    return this.tasks.replaceAll(taskId, query, replacement, { ...options, isTrial: true });
  }

  private async replace(taskId: string, wanted: Replacement): Promise<void> {
    const { query, replacement, options } = wanted;
    // Files were saved since the first trial.
    const { modifiedFiles } = await this.tryOut(taskId, wanted);

    this.state.busy.set('Taking a git snapshot…');
    // Only the files that the second trial would change go into the snapshot.
    const { commit = '', missing: unkept = [] } = await this.takeSnapshot(taskId, modifiedFiles);
    // Files without a copy in git need a second consent. Declining leaves here before anything is
    // replaced, though open files have been saved by then.
    if (unkept.length > 0 && !(await this.isWantedWithoutReturn(unkept))) return;

    this.state.busy.set('Replacing…');
    // After a failed snapshot that the user accepted, `commit` is empty, and so `undo` has nothing
    // to go back to.
    const result = await this.tasks.replaceAll(taskId, query, replacement, options);
    // The found lines describe text from before the replacement. This empties the query and the
    // new text as well, which is why `wanted` holds its own values.
    this.session.clear();
    this.state.wayBack.set(commit);
    this.state.isUndone.set(false);
    this.state.done.set(`Replaced in ${counted(result.modifiedFiles.length, 'file')}.`);
    if (result.skippedFiles.length === 0) return;
    const skipped = result.skippedFiles.map(({ path, reason }) => `${path}: ${reason}`);
    void this.questions.alert('Some files were left as they are', named(skipped));
  }

  private async takeSnapshot(
    taskId: string,
    files: readonly string[],
  ): Promise<Pick<GitSnapshotOutcome, 'commit' | 'missing'>> {
    // A rejected call and an answer without success end alike: all files are reported as missing,
    // so the user is asked instead of the run failing.
    const outcome = await this.tasks.gitSnapshot(taskId, [...files]).catch(() => undefined);
    return outcome?.success ? outcome : { missing: files };
  }

  private isWantedWithoutReturn(files: readonly string[]): Promise<boolean> {
    return this.questions.confirm({
      title: 'No way back for some files',
      message: `Git keeps no copy of ${counted(files.length, 'file')}. What is replaced there cannot be recovered:\n${named(files)}`,
      confirmText: 'Replace Anyway',
      danger: true,
      icon: 'warning',
    });
  }
}

/**
 * Eight lines give the first six and `and 2 more`; with exactly six, `more` is 0 and no last line
 * is added.
 */
function named(lines: readonly string[]): string {
  const more = lines.length - MOST_NAMED;
  return [...lines.slice(0, MOST_NAMED), ...(more > 0 ? [`and ${more} more`] : [])].join('\n');
}

import { Injectable, inject, signal } from '@angular/core';

import { failureText } from '../../../../services/failure-text';
import { TaskStore } from '../../../../services/task-store';
import { WorkspaceQuestions } from '../questions';
import { repositoryOf } from '../repository-of';
import { counted } from './search-rows';
import { SearchSession } from './search-session';

/** Files that a message names; of more it tells the number. */
const MOST_NAMED = 6;

/** Replaces what was found, once git has what is needed to bring it back. */
@Injectable()
export class ReplaceAll {
  private readonly tasks = inject(TaskStore);
  private readonly session = inject(SearchSession);
  private readonly questions = inject(WorkspaceQuestions);
  private readonly state = { busy: signal(''), done: signal('') };

  /** What is being done right now. */
  readonly busy = this.state.busy.asReadonly();
  readonly done = this.state.done.asReadonly();

  /** `saveOpenFiles` answers whether nothing unsaved is left that would write old text back. */
  async run(taskId: string, saveOpenFiles: () => Promise<boolean>): Promise<void> {
    if (this.busy() || !this.session.hasQuery()) return;
    this.state.done.set('');
    this.state.busy.set('Searching...');
    try {
      await this.session.search(taskId);
      if (this.session.results().length === 0 || !(await this.isWanted())) return;
      this.state.busy.set('Preparing…');
      if (!(await saveOpenFiles())) {
        throw new Error(
          'An open file has changes that could not be saved. Save or close it first.',
        );
      }
      await this.replace(taskId);
    } catch (error) {
      const reason = failureText(error, 'Some files may have been changed already.');
      void this.questions.alert('Replace All Failed', reason);
    } finally {
      this.state.busy.set('');
    }
  }

  private isWanted(): Promise<boolean> {
    const lines = counted(this.session.results().length, 'occurrence');
    const files = counted(this.session.groups().length, 'file');
    return this.questions.confirm({
      title: 'Replace All',
      message: `Replace ${lines} across ${files}? A git snapshot will be created so you can recover the changes.`,
      confirmText: 'Replace All',
      icon: 'retry',
    });
  }

  private async replace(taskId: string): Promise<void> {
    // What was searched for, whatever is typed meanwhile.
    const query = this.session.query();
    const replacement = this.session.replacement();
    const options = this.session.options();
    const trial = { ...options, isTrial: true };
    const { modifiedFiles } = await this.tasks.replaceAll(taskId, query, replacement, trial);

    this.state.busy.set('Taking a git snapshot…');
    const unkept = await this.takeSnapshots(taskId, modifiedFiles);
    if (unkept.length > 0 && !(await this.isWantedWithoutReturn(unkept))) return;

    this.state.busy.set('Replacing…');
    const result = await this.tasks.replaceAll(taskId, query, replacement, options);
    this.session.clear();
    this.state.done.set(`Replaced in ${counted(result.modifiedFiles.length, 'file')}.`);
    if (result.skippedFiles.length === 0) return;
    const skipped = result.skippedFiles.map(({ path, reason }) => `${path}: ${reason}`);
    void this.questions.alert('Some files were left as they are', named(skipped));
  }

  /** Commits every repository, the inner ones first, and answers the files that none can bring back. */
  private async takeSnapshots(taskId: string, files: readonly string[]): Promise<string[]> {
    const repositories = await this.tasks.gitRepositories(taskId);
    const isListed = (repoPath: string) => repositories.some(({ path }) => path === repoPath);
    const places = files.map((path) => ({ path, ...repositoryOf(path, repositories) }));
    const unkept = places.filter(({ repoPath }) => !isListed(repoPath)).map(({ path }) => path);
    const innerFirst = repositories.map(({ path }) => path).sort((a, b) => b.length - a.length);
    for (const repoPath of innerFirst) {
      const inside = places.filter((place) => place.repoPath === repoPath);
      const relative = inside.map(({ relativePath }) => relativePath);
      const { success, missing = [] } = await this.tasks
        .gitSnapshot(taskId, repoPath || undefined, relative)
        .catch(() => ({ success: false, missing: [] }));
      const lost = inside.filter((place) => !success || missing.includes(place.relativePath));
      unkept.push(...lost.map(({ path }) => path));
    }
    return unkept;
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

function named(lines: readonly string[]): string {
  const more = lines.length - MOST_NAMED;
  return [...lines.slice(0, MOST_NAMED), ...(more > 0 ? [`and ${more} more`] : [])].join('\n');
}

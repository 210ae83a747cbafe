import { type Signal, computed, effect, inject, signal, untracked } from '@angular/core';

import type { GitLineChanges } from '../../../../kit/code-editor/text-marks';
import { TaskStore } from '../../../../services/task-store';
import { IdeWorkspaceService } from '../../ide/ide-workspace';
import { repositoryOf } from '../../ide/repository-of';
import { computeGitLineChanges } from '../text/git-line-changes';
import { isModified, isTextLike } from './open-file';
import type { OpenFiles } from './open-files';

/** Several reasons to ask git at once are one. */
const PAUSE_MS = 40;

/**
 * What git tells about the lines of the active file. It is asked when the file is shown, read again
 * or saved, and when the state of its repository changes. Call it while a component is constructed.
 */
export function gitMarksOf(
  files: OpenFiles,
  hasGit: Signal<boolean>,
): Signal<GitLineChanges | null> {
  const tasks = inject(TaskStore);
  const workspace = inject(IdeWorkspaceService);
  /** By path: a file that was shown before has its marks at once. */
  const marks = signal<ReadonlyMap<string, GitLineChanges | null>>(new Map());

  const path = computed(() => {
    const file = files.activeFile();
    return file && isTextLike(file) ? file.path : null;
  });
  const original = computed(() => files.activeFile()?.original);

  effect((onCleanup) => {
    const shown = path();
    original();
    workspace.gitChanges();
    workspace.gitStaged();
    const repositories = workspace.repos();
    const file = untracked(files.activeFile);
    if (shown === null || !file || isModified(file)) return;
    if (!hasGit() && repositories.length === 0) return;

    let isCurrent = true;
    const timer = setTimeout(async () => {
      const { repoPath, relativePath } = repositoryOf(shown, repositories);
      const changes = await tasks
        .gitDiff(files.taskId(), relativePath, repoPath || undefined)
        .then(({ diffLines }) => computeGitLineChanges(diffLines))
        // Files outside of all repositories, and very large ones, have no marks.
        .catch(() => null);
      if (isCurrent) marks.update((all) => new Map(all).set(shown, changes));
    }, PAUSE_MS);
    onCleanup(() => {
      isCurrent = false;
      clearTimeout(timer);
    });
  });

  return computed(() => marks().get(path() ?? '') ?? null);
}

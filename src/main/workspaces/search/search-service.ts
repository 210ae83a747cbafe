import { stat } from 'node:fs/promises';

import type { WorkspaceSearchHit } from '#shared/records/workspace';
import type { WorkspaceReplaceResult, WorkspaceSearchOptions } from '#shared/worker-calls/text';

import { createLogger } from '../../core/logger';
import { effectiveWorkspaceDir } from '../../tasks/task-workspace';
import { findRipgrep, listWithRipgrep, searchGlobs, searchWithRipgrep } from './ripgrep';
import { workOnTexts } from './text-thread';

const logger = createLogger('workspace-search');

/** Finds and replaces text in all files of a task's workspace. */
export const searchService = {
  /** The lines that match, up to 2,000 of them. */
  async search(
    taskId: string,
    query: string,
    options: WorkspaceSearchOptions,
  ): Promise<readonly WorkspaceSearchHit[]> {
    const folder = effectiveWorkspaceDir(taskId);
    if (!query || !(await exists(folder))) return [];
    const ripgrep = await findRipgrep();
    try {
      if (ripgrep) {
        const hits = await searchWithRipgrep(ripgrep, folder, query, options);
        // It searches many files at once, and would tell them in another order each time.
        return hits.sort((one, other) => one.path.localeCompare(other.path));
      }
    } catch (error) {
      logger.warn('The fast search failed: using the slower scanner', { error });
    }
    return workOnTexts('search', { folder, query, options });
  },

  /**
   * Replaces every match, also in files that a search leaves out because git ignores them. Nothing
   * here can be undone: take a snapshot first. A trial tells which files would change.
   */
  async replaceAll(
    taskId: string,
    query: string,
    replacement: string,
    { isTrial, ...options }: WorkspaceSearchOptions & { readonly isTrial?: boolean },
  ): Promise<WorkspaceReplaceResult> {
    const folder = effectiveWorkspaceDir(taskId);
    if (!query || !(await exists(folder)))
      return { occurrences: 0, modifiedFiles: [], skippedFiles: [] };
    const files = await searchedFiles(folder, options);
    return workOnTexts('replaceAll', { folder, query, replacement, options, files, isTrial });
  },
};

const MOST_FILES = 200_000;

/** The files that a search looks into. Undefined where it walks through the folder by itself. */
async function searchedFiles(
  folder: string,
  options: WorkspaceSearchOptions,
): Promise<readonly string[] | undefined> {
  const ripgrep = await findRipgrep();
  if (!ripgrep) return undefined;
  const globs = searchGlobs(options);
  const listed = listWithRipgrep(ripgrep, folder, globs, MOST_FILES, 'as searched');
  const { files, truncated } = await listed;
  if (!truncated) return files.toSorted();
  throw new Error('There are too many files. Name those to change under "Files to include".');
}

const exists = (path: string): Promise<boolean> =>
  stat(path).then(
    () => true,
    () => false,
  );

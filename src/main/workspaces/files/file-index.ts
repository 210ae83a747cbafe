import { join } from 'node:path';

import type { WorkspaceFileIndex } from '#shared/records/workspace';

import { findRipgrep, listWithRipgrep } from '../search/ripgrep';
import { listFolder } from './list-folder';

const MAX_FILES = 100_000;
/** Hidden folders of tools, which may hold more than the whole project. Others have settings to edit. */
const TOOL_FOLDERS = ['.venv', '.gradle', '.yarn', '.tox', '.nuxt', '.svelte-kit', '.terraform'];
const GLOBS = TOOL_FOLDERS.map((name) => `!**/${name}/`);

/** All files of a folder, hidden ones too: who knows the name of a file finds it. */
export async function indexFiles(folder: string): Promise<WorkspaceFileIndex> {
  const ripgrep = await findRipgrep();
  return ripgrep ? listWithRipgrep(ripgrep, folder, GLOBS, MAX_FILES) : walk(folder);
}

/** For systems that ripgrep has no program for. */
async function walk(root: string): Promise<WorkspaceFileIndex> {
  const files: string[] = [];
  let truncated = false;
  const visit = async (folder: string): Promise<void> => {
    const isFull = files.length === MAX_FILES;
    truncated ||= isFull;
    if (isFull) return;
    const listing = await listFolder(join(root, folder), folder);
    truncated ||= listing.truncated;
    for (const { type, path } of listing.nodes) {
      if (type === 'dir') await visit(path);
      else if (files.length < MAX_FILES) files.push(path);
      else truncated = true;
    }
  };
  await visit('');
  return { files, truncated };
}

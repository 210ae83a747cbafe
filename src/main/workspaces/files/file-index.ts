import { join } from 'node:path';

import { startProcess } from '#node/processes/start-process';
import type { WorkspaceFileIndex } from '#shared/records/workspace';
import { isHiddenEntry, SKIPPED_FOLDERS } from '#shared/skipped-folders';

import { findRipgrep } from '../search/ripgrep';
import { listFolder } from './list-folder';

const MAX_FILES = 20_000;
/** How many folders may lie between the workspace and a file. */
const MAX_DEPTH = 12;
const TIME_LIMIT_MS = 20_000;

const ARGUMENTS = [
  // The user's own settings for the command line would change what is found.
  '--no-config',
  '--files',
  '--null',
  '--path-separator=/',
  '--no-messages',
  // One thread finds the files in the same order every time.
  '--threads=1',
  // Ignored files are the user's files too.
  '--no-ignore',
  '--hidden',
  '--glob=!**/.*/',
  ...SKIPPED_FOLDERS.map((name) => `--glob=!**/${name}/`),
  // One level more than is told of, to notice that there is more.
  `--max-depth=${MAX_DEPTH + 2}`,
];

/** All files of a folder that listings show, without a look at what each listing has open. */
export async function indexFiles(folder: string): Promise<WorkspaceFileIndex> {
  const ripgrep = await findRipgrep();
  return ripgrep ? listWithRipgrep(ripgrep, folder) : walk(folder);
}

async function listWithRipgrep(ripgrep: string, folder: string): Promise<WorkspaceFileIndex> {
  const files: string[] = [];
  let truncated = false;
  let unread = '';
  const full = Promise.withResolvers<void>();
  const listing = startProcess([ripgrep, ...ARGUMENTS], {
    cwd: folder,
    label: 'file index',
    timeoutMs: TIME_LIMIT_MS,
    capture: { push() {}, text: () => '' },
    onOutput(text, from) {
      if (from === 'stderr' || files.length > MAX_FILES) return;
      const paths = (unread + text).split('\0');
      unread = paths.pop() ?? '';
      for (const path of paths) {
        const folders = path.split('/');
        if (isHiddenEntry(folders.pop() ?? '')) continue;
        if (folders.length > MAX_DEPTH) truncated = true;
        else files.push(path);
      }
      if (files.length <= MAX_FILES) return;
      listing.stop();
      full.resolve();
    },
  });
  const outcome = await Promise.race([listing.outcome, full.promise]);
  const isWhole = outcome && !outcome.stopped && files.length <= MAX_FILES;
  return { files: files.slice(0, MAX_FILES), truncated: truncated || !isWhole };
}

/** For systems that ripgrep has no program for. */
async function walk(root: string): Promise<WorkspaceFileIndex> {
  const files: string[] = [];
  let truncated = false;
  const visit = async (folder: string, depth: number): Promise<void> => {
    if (depth > MAX_DEPTH) truncated = true;
    if (truncated) return;
    const listing = await listFolder(join(root, folder), folder);
    truncated ||= listing.truncated;
    for (const { type, path } of listing.nodes) {
      if (type === 'dir') await visit(path, depth + 1);
      else if (files.length < MAX_FILES) files.push(path);
      else truncated = true;
    }
  };
  await visit('', 0);
  return { files, truncated };
}

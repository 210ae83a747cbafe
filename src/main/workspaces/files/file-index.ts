import { join } from 'node:path';

import { startProcess } from '#node/processes/start-process';
import type { WorkspaceFileIndex } from '#shared/records/workspace';
import { SKIPPED_FOLDERS } from '#shared/skipped-folders';

import { findRipgrep } from '../search/ripgrep';
import { listFolder } from './list-folder';

const MAX_FILES = 100_000;
/** Hidden folders of tools, which may hold more than the whole project. Others have settings to edit. */
const TOOL_FOLDERS = ['.venv', '.gradle', '.yarn', '.tox', '.nuxt', '.svelte-kit', '.terraform'];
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
  ...[...SKIPPED_FOLDERS, ...TOOL_FOLDERS].map((name) => `--glob=!**/${name}/`),
];

/** All files of a folder, hidden ones too: who knows the name of a file finds it. */
export async function indexFiles(folder: string): Promise<WorkspaceFileIndex> {
  const ripgrep = await findRipgrep();
  return ripgrep ? listWithRipgrep(ripgrep, folder) : walk(folder);
}

async function listWithRipgrep(ripgrep: string, folder: string): Promise<WorkspaceFileIndex> {
  const files: string[] = [];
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
      files.push(...paths);
      if (files.length <= MAX_FILES) return;
      listing.stop();
      full.resolve();
    },
  });
  const outcome = await Promise.race([listing.outcome, full.promise]);
  const isWhole = outcome && !outcome.stopped && files.length <= MAX_FILES;
  return { files: files.slice(0, MAX_FILES), truncated: !isWhole };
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

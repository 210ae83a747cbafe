import { existsSync } from 'node:fs';
import { join } from 'node:path';

import { toolFolders } from '#node/files/tool-folders';
import { startProcess } from '#node/processes/start-process';
import type { WorkspaceFileIndex, WorkspaceSearchHit } from '#shared/records/workspace';
import {
  ALWAYS_SKIPPED,
  SHOWN_FOLDER,
  SOMETIMES_SKIPPED,
  SYSTEM_FILES,
} from '#shared/skipped-folders';
import { parseGlobList } from '#shared/text/globs';
import {
  MAX_SEARCH_RESULTS,
  SEARCH_TIMEOUT_MS,
  type WorkspaceSearchOptions,
} from '#shared/worker-calls/text';

import { createLogger } from '../../core/logger';
import { readSearchHit } from './ripgrep-output';

/** Many matches in files without line breaks would flood this process. */
const MAX_OUTPUT_CHARACTERS = 64_000_000;

const logger = createLogger('workspace-search');

let program: Promise<string | null> | undefined;

/** The ripgrep that comes with Orvane; null where there is none for this system. */
export function findRipgrep(): Promise<string | null> {
  return (program ??= import('@vscode/ripgrep')
    .then(({ rgPath }) => (existsSync(rgPath) ? rgPath : null))
    .catch(() => null)
    .then((path) => {
      if (!path) logger.warn('Ripgrep is not available: searches use the slower scanner');
      return path;
    }));
}

/**
 * Searches a folder and answers what was found until enough hits were there or the time was up.
 * Rejects only when ripgrep does not start: a pattern that it refuses has no hits.
 */
export async function searchWithRipgrep(
  ripgrep: string,
  folder: string,
  query: string,
  options: WorkspaceSearchOptions,
): Promise<WorkspaceSearchHit[]> {
  const hits: WorkspaceSearchHit[] = [];
  const enough = Promise.withResolvers<void>();
  let unread = '';
  const search = startProcess([ripgrep, ...(await toArguments(folder, query, options))], {
    cwd: folder,
    label: 'workspace search',
    timeoutMs: SEARCH_TIMEOUT_MS,
    maxOutput: MAX_OUTPUT_CHARACTERS,
    capture: { push() {}, text: () => '' },
    onOutput(text, from) {
      if (from === 'stderr' || hits.length >= MAX_SEARCH_RESULTS) return;
      unread += text;
      if (!text.includes('\n')) return;
      const lines = unread.split('\n');
      unread = lines.pop() ?? '';
      for (const line of lines) {
        const hit = readSearchHit(line);
        if (hit) hits.push(hit);
        if (hits.length < MAX_SEARCH_RESULTS) continue;
        search.stop();
        enough.resolve();
        return;
      }
    },
  });
  const outcome = await Promise.race([search.outcome, enough.promise]);
  if (outcome?.error) throw outcome.error;
  return hits;
}

type Ignored = 'with ignored' | 'as searched';

/**
 * The paths of the files in a folder that pass the globs. Those that git ignores are the user's files,
 * too, but no search looks into them.
 */
export async function listWithRipgrep(
  ripgrep: string,
  folder: string,
  globs: readonly string[],
  mostFiles: number,
  ignored: Ignored = 'with ignored',
): Promise<WorkspaceFileIndex> {
  const files: string[] = [];
  let unread = '';
  const full = Promise.withResolvers<void>();
  const all = [...globs, ...(await globsOfTools(folder, ignored))];
  const rules = ignored === 'with ignored' ? '--no-ignore' : '--no-require-git';
  const options = [...LISTING, rules, ...all.map((glob) => `--glob=${glob}`)];
  const listing = startProcess([ripgrep, ...options], {
    cwd: folder,
    label: 'file index',
    timeoutMs: SEARCH_TIMEOUT_MS,
    capture: { push() {}, text: () => '' },
    onOutput(text, from) {
      if (from === 'stderr' || files.length > mostFiles) return;
      const paths = (unread + text).split('\0');
      unread = paths.pop() ?? '';
      files.push(...paths);
      if (files.length <= mostFiles) return;
      listing.stop();
      full.resolve();
    },
  });
  const outcome = await Promise.race([listing.outcome, full.promise]);
  const isWhole = outcome && !outcome.stopped && files.length <= mostFiles;
  return { files: files.slice(0, mostFiles), truncated: !isWhole };
}

const LISTING = [
  // The user's own settings for the command line would change what is found.
  '--no-config',
  '--files',
  '--null',
  '--path-separator=/',
  '--no-messages',
  // One thread finds the files in the same order every time.
  '--threads=1',
  '--hidden',
];

/** Systems take only so long a command. */
const MOST_CHARACTERS = 20_000;

/** Leave out what tools write. */
async function globsOfTools(folder: string, ignored: Ignored = 'as searched'): Promise<string[]> {
  const globs = [
    ...SYSTEM_FILES.map((name) => `!**/${name}`),
    ...ALWAYS_SKIPPED.map((name) => `!**/${name}/`),
    '!/vendor/',
  ];
  const { paths, isWhole } = await toolFolders(folder);
  const exact = Array.from(paths, (path) => `!/${path.replace(/[*?[{}]/g, '[$&]')}/`);
  if (isWhole && exact.join().length <= MOST_CHARACTERS) return [...globs, ...exact];
  // A search of a repository passes over what git ignores anyway: the others hold code.
  if (ignored === 'as searched' && existsSync(join(folder, '.git'))) return globs;
  return [...globs, ...SOMETIMES_SKIPPED.map((name) => `!**/${name}/`)];
}

/** Every folder with a dot but the one that is shown: globs know no exceptions. */
const HIDDEN_FOLDERS = Array.from(SHOWN_FOLDER.slice(1), (letter, at) => {
  const start = SHOWN_FOLDER.slice(0, at + 1);
  return [`!**/${start}[!${letter}]*/`, ...(at > 0 ? [`!**/${start}/`] : [])];
}).concat([`!**/${SHOWN_FOLDER}?*/`]);

/** What the user's filters stand for. Files with a dot are found like others. */
export const searchGlobs = ({ include, exclude }: WorkspaceSearchOptions): string[] => [
  ...parseGlobList(include),
  ...parseGlobList(exclude).map((glob) => `!${glob}`),
  ...HIDDEN_FOLDERS.flat(),
];

async function toArguments(
  folder: string,
  query: string,
  options: WorkspaceSearchOptions,
): Promise<string[]> {
  const globs = [...searchGlobs(options), ...(await globsOfTools(folder))];
  return [
    // The user's own settings for the command line would change what is found.
    '--no-config',
    '--json',
    '--hidden',
    '--max-filesize=1M',
    '--no-require-git',
    '--crlf',
    ...(options.caseSensitive ? [] : ['--ignore-case']),
    ...(options.wholeWord ? ['--word-regexp'] : []),
    ...(options.isRegex ? [] : ['--fixed-strings']),
    ...globs.map((glob) => `--glob=${glob}`),
    '--',
    query,
    '.',
  ];
}

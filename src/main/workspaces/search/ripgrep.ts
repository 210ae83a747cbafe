import { existsSync } from 'node:fs';

import { startProcess } from '#node/processes/start-process';
import type { WorkspaceSearchHit } from '#shared/records/workspace';
import { SKIPPED_FOLDERS } from '#shared/skipped-folders';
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
  const search = startProcess([ripgrep, ...toArguments(query, options)], {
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

function toArguments(query: string, options: WorkspaceSearchOptions): string[] {
  const globs = [
    ...parseGlobList(options.include),
    ...parseGlobList(options.exclude).map((glob) => `!${glob}`),
    ...SKIPPED_FOLDERS.map((name) => `!**/${name}/**`),
  ];
  return [
    // The user's own settings for the command line would change what is found.
    '--no-config',
    '--json',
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

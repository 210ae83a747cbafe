import type { WorkspaceSearchHit } from '#shared/records/workspace';
import { toSearchHit } from '#shared/text/search-hit';
import { MAX_SEARCH_RESULTS, SEARCH_TIMEOUT_MS, type TextSearch } from '#shared/worker-calls/text';

import { TOO_SLOW, toPattern, withTimeLimit } from './pattern';
import { findFiles, readTexts, type TextFile } from './text-files';

/** Finds a query in the text files of a folder, until there are enough hits or the time is up. */
export async function search({
  folder,
  query,
  options,
}: TextSearch): Promise<WorkspaceSearchHit[]> {
  const pattern = toPattern(query, options);
  const files = await findFiles(folder, options);
  const deadline = Date.now() + SEARCH_TIMEOUT_MS;
  const hits: WorkspaceSearchHit[] = [];
  const find = (file: TextFile) => findInLines(file, pattern);
  for (const [, found] of withTimeLimit(readTexts(folder, files), find, deadline)) {
    if (found !== TOO_SLOW) hits.push(...found);
    if (hits.length >= MAX_SEARCH_RESULTS) break;
  }
  return hits.slice(0, MAX_SEARCH_RESULTS);
}

function findInLines({ path, text }: TextFile, pattern: RegExp): WorkspaceSearchHit[] {
  const lines = text.split(/\r?\n/);
  // The end of the last line begins no further one.
  if (lines.at(-1) === '') lines.pop();
  return lines.flatMap((line, index) => {
    const matches = Array.from(line.matchAll(pattern), ({ index: start, 0: match }) => ({
      start,
      end: start + match.length,
    }));
    return matches.length > 0 ? toSearchHit(path, index + 1, line, matches) : [];
  });
}

import type { WorkspaceSearchHit } from '#shared/records/workspace';
import { MAX_SEARCH_RESULTS } from '#shared/worker-calls/text';
import { counted } from '#shared/text/counted';

export interface FileHits {
  readonly path: string;
  readonly matches: readonly WorkspaceSearchHit[];
}

/** A line of the results: a file, or one of its matching lines. */
export interface SearchRow {
  readonly id: string;
  readonly file?: FileHits;
  readonly hit?: WorkspaceSearchHit;
}

/** The hits of each file, in the order in which the files come first. */
export function groupHits(hits: readonly WorkspaceSearchHit[]): readonly FileHits[] {
  return [...Map.groupBy(hits, ({ path }) => path)].map(([path, matches]) => ({ path, matches }));
}

export function searchRows(
  files: readonly FileHits[],
  collapsed: ReadonlySet<string>,
): readonly SearchRow[] {
  return files.flatMap((file) => [
    { id: file.path, file },
    ...(collapsed.has(file.path)
      ? []
      : file.matches.map((hit) => ({ id: `${hit.path}:${hit.line}`, hit }))),
  ]);
}

/** "3 results in 2 files" */
export function resultSummary(files: readonly FileHits[]): string {
  if (files.length === 0) return '';
  const lines = files.reduce((sum, { matches }) => sum + matches.length, 0);
  const results = `${counted(lines, 'result')} in ${counted(files.length, 'file')}`;
  return lines < MAX_SEARCH_RESULTS ? results : `The first ${results}. There may be more.`;
}

/** Characters of a line before its first match, which stays in sight in a narrow panel, and of a whole line. */
const MOST_BEFORE = 8;
const MOST_SHOWN = 250;

/** The line around its first match, as texts outside and inside of matches in turn. */
export function lineParts({ content, matches }: WorkspaceSearchHit): readonly string[] {
  const indent = content.length - content.trimStart().length;
  const firstMatch = matches[0]?.start ?? indent;
  const cut = Math.min(firstMatch, Math.max(indent, firstMatch - MOST_BEFORE));
  // A word that lost its beginning only takes room.
  const rest = cut > indent && /^\S*\s+/.exec(content.slice(cut - 1, firstMatch));
  const start = rest ? cut - 1 + rest[0].length : cut;
  const end = start + MOST_SHOWN;
  const parts: string[] = [];
  let from = start;
  for (const match of matches.filter((each) => each.start < end)) {
    parts.push(content.slice(from, match.start), content.slice(match.start, match.end));
    from = match.end;
  }
  parts.push(content.slice(from, Math.max(from, end)));
  return start > indent ? [`…${parts[0]}`, ...parts.slice(1)] : parts;
}

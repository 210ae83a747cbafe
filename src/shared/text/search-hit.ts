import type { WorkspaceSearchHit } from '#shared/records/workspace';

/** A minified file can hold all of its text in one line: only this much of it is shown. */
const MAX_COLUMNS = 1000;

/** A line of a file as a search shows it, with the places in it that match. */
export function toSearchHit(
  path: string,
  line: number,
  content: string,
  matches: WorkspaceSearchHit['matches'],
): WorkspaceSearchHit {
  return {
    path,
    line,
    content: content.slice(0, MAX_COLUMNS),
    matches: matches
      .filter(({ start }) => start < MAX_COLUMNS)
      .map(({ start, end }) => ({ start, end: Math.min(end, MAX_COLUMNS) })),
  };
}

/*
 * Turns one line of ripgrep's JSON output into a search hit, or into nothing. The line is parsed
 * first, and whatever is not a match is dropped. Path and text then come from plain text or from
 * Base64, and the byte ranges of the matches become positions in the decoded string.
 */
import type { WorkspaceSearchHit } from '#shared/records/workspace';
import { toSearchHit } from '#shared/text/search-hit';

/** A text as ripgrep reports it: Base64 of the bytes when they are not UTF-8. */
interface ReportedText {
  readonly text?: string;
  readonly bytes?: string;
}

interface ByteRange {
  readonly start: number;
  readonly end: number;
}

interface Match {
  readonly type: 'match';
  readonly data: {
    readonly path: ReportedText;
    readonly lines: ReportedText;
    readonly line_number?: number | null;
    /** In ascending order. */
    readonly submatches: readonly ByteRange[];
  };
}

/** Reads one line of ripgrep's JSON output. Only matches are hits. */
export function readSearchHit(line: string): WorkspaceSearchHit | undefined {
  // A line that is not JSON, such as an empty one, gives no hit and does not end the search.
  const event = parseEvent(line);
  if (event?.type !== 'match') return undefined;
  const { path, lines, line_number, submatches } = event.data;
  // Latin-1 makes one character of each byte, so the reported byte ranges fit this text as they
  // are.
  const text = lines.text ?? decode(lines.bytes, 'latin1');
  const name = path.text ?? decode(path.bytes, 'utf8');
  return toSearchHit(
    name.replaceAll('\\', '/').replace(/^\.\//, ''),
    line_number ?? 0,
    text.replace(/\r?\n$/, ''),
    lines.text === undefined ? submatches : toTextRanges(text, submatches),
  );
}

function parseEvent(line: string): Match | { readonly type: 'other' } | undefined {
  try {
    return JSON.parse(line);
  } catch {
    return undefined;
  }
}

const decode = (bytes: string | undefined, encoding: BufferEncoding): string =>
  Buffer.from(bytes ?? '', 'base64').toString(encoding);

/** Ripgrep counts in bytes, where "é" has two. */
function toTextRanges(text: string, ranges: readonly ByteRange[]): readonly ByteRange[] {
  // Equal lengths mean pure ASCII, where bytes and characters agree.
  if (Buffer.byteLength(text) === text.length) return ranges;
  const bytes = Buffer.from(text);
  let byte = 0;
  let offset = 0;
  // Decodes only the bytes since the last target, so targets must ascend. In the line größe =
  // "foo" the match at bytes 11 to 14 becomes 9 to 12.
  const toOffset = (target: number): number => {
    offset += bytes.toString('utf8', byte, target).length;
    byte = target;
    return offset;
  };
  return ranges.map(({ start, end }) => ({ start: toOffset(start), end: toOffset(end) }));
}

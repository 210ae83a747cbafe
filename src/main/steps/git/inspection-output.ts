/** Reading what git writes about commits and lines. */

const FIELD_END = '\x1f';
/**
 * Control characters keep spaces and punctuation in names and subjects from splitting a record.
 * Git's line break between commits ends up at the start of the next record, where trimming removes
 * it.
 */
const RECORD_END = '\x1e';

/** Git's names for the fields of a commit, with what separates them. */
export const LOG_FORMAT = '%H%x1f%h%x1f%aI%x1f%an%x1f%ae%x1f%s%x1e';

export interface InspectedCommit {
  readonly hash: string;
  readonly shortHash: string;
  readonly authoredAt: string;
  readonly authorName: string;
  readonly authorEmail: string;
  readonly subject: string;
}

export const parseInspectionLog = (output: string): InspectedCommit[] =>
  output
    .split(RECORD_END)
    .map((record) => record.trim())
    .filter(Boolean)
    .map((record) => {
      const [
        hash = '',
        shortHash = '',
        authoredAt = '',
        authorName = '',
        authorEmail = '',
        ...rest
      ] = record.split(FIELD_END);
      // The subject comes last, so a separator inside it only makes more pieces, which are joined
      // again.
      const subject = rest.join(FIELD_END);
      return { hash, shortHash, authoredAt, authorName, authorEmail, subject };
    });

export interface BlamedLine {
  readonly commit: string;
  readonly originalLine: number;
  readonly line: number;
  readonly author: string;
  readonly authorEmail: string;
  readonly authoredAt: string;
  readonly summary: string;
  readonly content: string;
}

const BLAME_HEAD = /^([\da-f^]{40})\s+(\d+)\s+(\d+)(?:\s+\d+)?$/i;

/** The first lines of a file, each with the commit that it comes from. */
export function parseInspectionBlame(output: string, maxEntries: number): BlamedLine[] {
  const lines: BlamedLine[] = [];
  // Filled by the header lines of one blamed line, and finished by the line of content that
  // follows them.
  let entry: Omit<BlamedLine, 'content'> | undefined;
  for (const line of output.split(/\r?\n/)) {
    const [, commit, originalLine, finalLine] = BLAME_HEAD.exec(line) ?? [];
    if (commit) {
      entry = {
        ...NOTHING_KNOWN,
        commit,
        originalLine: Number(originalLine),
        line: Number(finalLine),
      };
    } else if (entry && line.startsWith('\t')) {
      // Only git's own tab is cut off; the indentation of the code stays.
      lines.push({ ...entry, content: line.slice(1) });
      entry = undefined;
      if (lines.length >= maxEntries) break;
    } else if (entry) {
      const [, name = '', value = ''] = /^(\S+) (.*)$/.exec(line) ?? [];
      // Headers without an entry in the map, or without a value, add nothing.
      entry = { ...entry, ...BLAME_FIELDS.get(name)?.(value) };
    }
  }
  return lines;
}

/** Commits may claim any time, also one that no calendar has. */
function timeOf(seconds: number): string {
  // Date counts in milliseconds and ends at 8.64e15, so 1e13 seconds is already invalid.
  // toISOString would throw for it.
  const date = new Date(seconds * 1000);
  return Number.isNaN(date.getTime()) ? '' : date.toISOString();
}

const NOTHING_KNOWN = { author: '', authorEmail: '', authoredAt: '', summary: '' };

const BLAME_FIELDS = new Map<string, (value: string) => Partial<BlamedLine>>([
  ['author', (author) => ({ author })],
  ['author-mail', (value) => ({ authorEmail: value.replace(/^<|>$/g, '') })],
  ['author-time', (value) => ({ authoredAt: timeOf(Number(value)) })],
  ['summary', (summary) => ({ summary })],
]);

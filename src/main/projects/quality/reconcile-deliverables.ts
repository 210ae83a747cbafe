import {
  deliverableSectionRange,
  listedPaths,
  looksLikeImplementationFile,
  namedPaths,
} from '../texts/expected-paths';
import { itemText, specLines } from '../texts/spec-lines';

const MAX_PATHS = 40;

/** What lies here is never what a spec asked for. */
const NOT_DELIVERED =
  /^(?:specs|skills|\.orvane|\.git|node_modules|target|dist|build|out|\.gradle|\.idea|\.vscode)\//i;

const NOTE = '> Reconciled by Orvane on ';

/**
 * The text of a spec with its list of files brought in line with those that were built. Null when
 * there is no such text: a list must read back as it was written.
 */
export function reconcileSpecDeliverables({
  content,
  existingListed,
  producedFiles,
  reconciledAt,
}: {
  readonly content: string;
  /** The files on the spec's own list that exist. */
  readonly existingListed: readonly string[];
  readonly producedFiles: readonly string[];
  readonly reconciledAt: string;
}): string | null {
  const produced = producedFiles
    .map((path) => path.replaceAll('\\', '/'))
    .filter((path) => looksLikeImplementationFile(path) && !NOT_DELIVERED.test(path));
  if (produced.length === 0) return null;
  const paths = [...new Set([...existingListed, ...produced])].slice(0, MAX_PATHS);
  const note = `${NOTE}${reconciledAt.slice(0, 10)}: the build met this specification with the files below, so this list was updated to match.`;
  const text = withPaths(content, paths, note);
  const expected = namedPaths(text).map(({ path }) => path);
  return expected.length > 0 && expected.every((path) => paths.includes(path)) ? text : null;
}

function withPaths(content: string, paths: readonly string[], note: string): string {
  const list = listOf(paths);
  const section = deliverableSectionRange(content);
  if (!section) return `${content.trimEnd()}\n\n## Implementation Files\n\n${note}\n\n${list}\n`;
  const before = content.slice(0, section.start);
  const heading = content.slice(section.start, section.bodyStart);
  const body = content.slice(section.bodyStart, section.end);
  const after = content.slice(section.end);
  if (listedPaths(body).length === 0) {
    // "File upload" is about files, but lists none. Of such sections the first counts.
    const [signs] = /#+/.exec(heading) ?? ['##'];
    const added = `${signs} Implementation Files\n\n${note}\n\n${list}\n\n`;
    return before + added + content.slice(section.start);
  }
  const kept = specLines(body)
    .filter(({ text, code }) => !isOutdated(text, code !== undefined, paths))
    .map(({ text }) => text)
    .join('\n')
    .trim();
  const named = namedPaths(kept).map(({ path }) => path);
  const added = listOf(paths.filter((path) => !named.includes(path)));
  const parts = [before + heading, note, kept, added].filter(Boolean).join('\n\n');
  return `${parts}\n${after && `\n${after}`}`;
}

const listOf = (paths: readonly string[]): string =>
  paths.map((path) => `- \`${path}\``).join('\n');

/** Whether a line names files that were not built, or tells of an earlier list. Other text stays. */
const isOutdated = (line: string, isCode: boolean, paths: readonly string[]): boolean =>
  line.startsWith(NOTE) ||
  ((isCode || itemText(line) !== undefined) &&
    namedPaths(line).some(({ path }) => !paths.includes(path)));

import { looksLikeToolFolder } from '#shared/skipped-folders';
import { matchesGlobParts, type GlobPart } from '#shared/text/globs';

/** Tells of a path below the workspace whether some pattern covers it. */
export type PathTest = (path: string) => boolean;

/**
 * Patterns cover whole paths, in any letter case and with either kind of slash. `*` stands for any
 * text within a name, `**` also for any folders, and `**` with a slash for none, too; everything else
 * stands for itself. A plain name at the end covers all that is below it.
 */
export const pathTest = (patterns: readonly string[]): PathTest =>
  exactTest(patterns.flatMap(readingsOf));

function exactTest(patterns: readonly string[]): PathTest {
  const compiled = patterns.map(toParts);
  return (path) => {
    const name = portable(path);
    return compiled.some((parts) => matchesGlobParts(parts, name));
  };
}

/** Keys lie with the part of a project that uses them, so these hold in every folder. */
const IN_EVERY_FOLDER: readonly string[] = ['.env', '.env.*', '*.pem', '*.key'];

function readingsOf(pattern: string): string[] {
  const path = portable(pattern).replace(/\/+$/, '');
  const reading = IN_EVERY_FOLDER.includes(path) ? `**/${path}` : path;
  return /\*[^/]*$/.test(reading) ? [reading] : [reading, `${reading}/**`];
}

export const isProtectedPath = (path: string, patterns: readonly string[]): boolean =>
  pathTest(patterns)(path);

export const globLikeMatch = (value: string, pattern: string): boolean =>
  isProtectedPath(value, [pattern]);

/** Whether the folder is all that a pattern like `secrets/**` is about. */
export const isFolderOfPattern = (folder: string, patterns: readonly string[]): boolean =>
  exactTest(patterns.map(portable).flatMap((pattern) => /^(.+)\/\*\*$/.exec(pattern)?.[1] ?? []))(
    folder,
  );

/**
 * Whether something below the folder could be covered. Most folders need no look inside, nor do those
 * that tools fill, unless a pattern names them.
 */
export function mayHoldCovered(folder: string, patterns: readonly string[]): boolean {
  const names = portable(folder).split('/');
  const isFromTools = names.some((_name, at) =>
    looksLikeToolFolder(names.slice(0, at + 1).join('/')),
  );
  return patterns.flatMap(readingsOf).some((pattern) => {
    if (isFromTools && pattern.startsWith('**/')) return false;
    const segments = pattern.split('/');
    const open = segments.findIndex((segment) => segment.includes('**'));
    const fixed = open === -1 ? segments : segments.slice(0, open);
    const fits = names.every((name, at) => {
      const segment = fixed[at];
      return segment === undefined ? open !== -1 : globLikeMatch(name, segment);
    });
    return fits && (open !== -1 || names.length < segments.length);
  });
}

/** As paths and patterns are compared. */
const portable = (path: string): string =>
  path
    .replaceAll('\\', '/')
    .replace(/^\.?\//, '')
    .toLowerCase();

const toParts = (pattern: string): GlobPart[] =>
  (pattern.match(/(?<![^/])\*\*\/|\*\*|\*|[^*]+/g) ?? []).map((token) =>
    token === '*' || token === '**' || token === '**/' ? token : [token],
  );

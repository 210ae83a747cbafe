import { matchesGlobParts, type GlobPart } from '#shared/text/globs';

/** Tells of a path below the workspace whether some pattern covers it. */
export type PathTest = (path: string) => boolean;

/**
 * Patterns cover whole paths, in any letter case and with either kind of slash. `*` stands for any
 * text within a name, `**` also for any folders; everything else stands for itself.
 */
export function pathTest(patterns: readonly string[]): PathTest {
  const compiled = patterns.map((pattern) => toParts(portable(pattern)));
  return (path) => {
    const name = portable(path);
    return compiled.some((parts) => matchesGlobParts(parts, name));
  };
}

export const isProtectedPath = (path: string, patterns: readonly string[]): boolean =>
  pathTest(patterns)(path);

export const globLikeMatch = (value: string, pattern: string): boolean =>
  isProtectedPath(value, [pattern]);

/** Whether the folder is all that a pattern like `secrets/**` is about. */
export const isFolderOfPattern = (folder: string, patterns: readonly string[]): boolean =>
  isProtectedPath(
    folder,
    patterns.map(portable).flatMap((pattern) => /^(.+)\/\*\*$/.exec(pattern)?.[1] ?? []),
  );

/** Whether something below the folder could be covered. Most folders need no look inside. */
export function mayHoldCovered(folder: string, patterns: readonly string[]): boolean {
  const names = portable(folder).split('/');
  return patterns.some((pattern) => {
    const segments = portable(pattern).split('/');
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
  (pattern.match(/\*\*|\*|[^*]+/g) ?? []).map((token) =>
    token === '*' || token === '**' ? token : [token],
  );

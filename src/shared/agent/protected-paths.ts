/** Whether one of the patterns covers a path, which is relative to the workspace. */
export const isProtectedPath = (path: string, patterns: readonly string[]): boolean =>
  patterns.some((pattern) => globLikeMatch(path, pattern));

/**
 * Whether a pattern covers the whole of a path, in any letter case: `**` stands for anything, `*`
 * for anything but "/", and all else for itself.
 */
export function globLikeMatch(value: string, pattern: string): boolean {
  const tokens = tokensOf(pattern);
  return placesAfter(normalize(value), tokens).has(tokens.length);
}

/** Whether a pattern can cover something inside a folder. */
export const reachesInto = (folder: string, pattern: string): boolean =>
  placesAfter(`${normalize(folder)}/`, tokensOf(pattern)).size > 0;

const normalize = (path: string) =>
  path
    .replaceAll('\\', '/')
    .replace(/^\.?\//, '')
    .toLowerCase();

const tokensOf = (pattern: string): readonly string[] =>
  normalize(pattern).match(/\*\*|[^]/g) ?? [];

/**
 * Where in the pattern one can be after reading the text. It follows all ways at the same time: a
 * regular expression would try one after the other, and a few stars could keep it busy for ever.
 */
function placesAfter(text: string, tokens: readonly string[]): ReadonlySet<number> {
  let places = new Set<number>();
  /** A wildcard can also stand for nothing. */
  const enter = (into: Set<number>, place: number) => {
    into.add(place);
    if (tokens[place]?.startsWith('*')) enter(into, place + 1);
  };
  enter(places, 0);
  for (const character of text) {
    const next = new Set<number>();
    for (const place of places) {
      const token = tokens[place];
      if (token === '**' || (token === '*' && character !== '/')) enter(next, place);
      else if (token === character) enter(next, place + 1);
    }
    if (next.size === 0) return next;
    places = next;
  }
  return places;
}

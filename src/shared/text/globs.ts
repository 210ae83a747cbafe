const MAX_GLOBS = 20;

/** The filters of a text with commas between them. Both kinds of slashes mean the same. */
export function parseGlobList(value: string | null | undefined): string[] {
  return (value ?? '')
    .split(',')
    .map((glob) => glob.trim().replaceAll('\\', '/'))
    .filter(Boolean)
    .slice(0, MAX_GLOBS);
}

export interface GlobMatcher {
  /** Tests a whole path with "/" between its parts. */
  readonly full: { test(path: string): boolean };
  /** The glob names no folder, so it may also be matched against a file name alone. */
  readonly baseOnly: boolean;
}

/** Knows `*`, `**`, `?` and `{one,two}`. Everything else stands for itself, in any letter case. */
export function globToRegExp(glob: string): GlobMatcher {
  const tokens = glob.toLowerCase().match(/\*\*\/?|[*?]|\{[^}]*\}|\{|[^*?{]+/g) ?? [];
  const parts = tokens.map(readPart);
  return {
    full: { test: (path) => matchesGlobParts(parts, path.toLowerCase()) },
    baseOnly: !glob.includes('/'),
  };
}

/** `**` with a slash stands for whole folders, or for none. */
type Wildcard = '**/' | '**' | '*' | '?';
/** A wildcard, or the texts of which one must stand here. */
export type GlobPart = Wildcard | readonly string[];

const isWildcard = (part: GlobPart): part is Wildcard => typeof part === 'string';

function readPart(token: string): GlobPart {
  if (token === '*' || token === '?' || token === '**' || token === '**/') return token;
  return /^\{.*\}$/s.test(token) ? token.slice(1, -1).split(',') : [token];
}

/**
 * Follows all ways through the path at the same time. A regular expression would try one after the
 * other, and a few stars could keep it busy for ever.
 */
export function matchesGlobParts(parts: readonly GlobPart[], path: string): boolean {
  /** Where the parts so far can end, in ascending order. */
  let places = [0];
  for (const part of parts) {
    if (places.length === 0) return false;
    places = isWildcard(part) ? afterWildcard(part, path, places) : afterText(part, path, places);
  }
  return places.at(-1) === path.length;
}

function afterWildcard(wildcard: Wildcard, path: string, places: readonly number[]): number[] {
  const isInSegment = (at: number) => at < path.length && path[at] !== '/';
  if (wildcard === '?') return places.filter(isInSegment).map((place) => place + 1);
  if (wildcard === '**/') {
    const [first = path.length] = places;
    const folders = path.slice(first).matchAll(/\//g);
    return inOrder([...places, ...Array.from(folders, ({ index }) => first + index + 1)]);
  }
  const next: number[] = [];
  for (let place of places) {
    if (place <= (next.at(-1) ?? -1)) continue;
    next.push(place);
    while (wildcard === '**' ? place < path.length : isInSegment(place)) next.push(++place);
  }
  return next;
}

function afterText(texts: readonly string[], path: string, places: readonly number[]): number[] {
  const next = texts.flatMap((text) =>
    places.filter((place) => path.startsWith(text, place)).map((place) => place + text.length),
  );
  return texts.length === 1 ? next : inOrder(next);
}

const inOrder = (places: readonly number[]): number[] => [...new Set(places)].sort((a, b) => a - b);

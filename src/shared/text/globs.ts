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
  /** Matches a whole path with "/" between its parts. */
  readonly full: RegExp;
  /** The glob names no folder, so it may also be matched against a file name alone. */
  readonly baseOnly: boolean;
}

const WILDCARDS: Readonly<Record<string, string>> = {
  // "**/" also stands for no folder at all.
  '**/': '.*',
  '**': '.*',
  '*': '[^/]*',
  '?': '[^/]',
};

/** Knows `*`, `**`, `?` and `{one,two}`. Everything else stands for itself, in any letter case. */
export function globToRegExp(glob: string): GlobMatcher {
  const pattern = glob.replace(
    /\*\*\/?|\{([^}]*)\}|[^]/g,
    (token, choices?: string) =>
      WILDCARDS[token] ??
      (choices === undefined ? literal(token) : `(?:${choices.split(',').map(literal).join('|')})`),
  );
  return { full: new RegExp(`^${pattern}$`, 'is'), baseOnly: !glob.includes('/') };
}

function literal(text: string): string {
  return text.replace(/[.*+?^${}()|[\]\\]/g, '\\$&');
}

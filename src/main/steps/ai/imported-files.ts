import { posix } from 'node:path';

/** Lines that bring in other files, in the languages that say so in a line. */
const IMPORT_LINE =
  /^[ \t]*(?:#[ \t]*include|@import|@use|import|from|require(?:_relative|_once)?|include|use|using|(?:pub )?mod)\b.*$|\b(?:from|require|import)[ \t]*\(?[ \t]*(?:'[^'\n]*'|"[^"\n]*")/gm;
const QUOTED = /'([^'\n]+)'|"([^"\n]+)"|<([^>\n]+)>/g;
/** `app.models.user`, `crate::price`, `App\Price` */
const DOTTED = /[\p{L}_$][\p{L}\p{N}_$]*(?:(?:\.|::|\\)[\p{L}_$][\p{L}\p{N}_$]*)*/gu;

const MAX_LINES = 200;

/** Finds those of a folder's files that a source file imports. */
export type ImportFinder = (importer: string, source: string) => string[];

export function importFinder(files: readonly string[]): ImportFinder {
  const byName = Map.groupBy(files, nameOf);
  const filesAt = (path: string, isWhole: boolean): string[] =>
    (byName.get(nameOf(path)) ?? []).filter((file) =>
      [file, withoutEnding(file)].some(
        (known) => known === path || (!isWhole && known.endsWith(`/${path}`)),
      ),
    );
  return (importer, source) =>
    importsOf(source).flatMap((name) => {
      if (!/^\.\.?(?:\/|$)/.test(name)) return filesAt(name, false);
      const path = posix.join(posix.dirname(importer), name);
      const written = filesAt(path, true);
      if (written.length > 0) return written;
      // "./price.js" may be the compiled form of "price.ts".
      const source = filesAt(withoutEnding(path), true);
      return source.length > 0 ? source : filesAt(posix.join(path, 'index'), true);
    });
}

/** The names behind the imports of a file, with slashes between their parts. */
function importsOf(source: string): string[] {
  const lines = source.matchAll(IMPORT_LINE).take(MAX_LINES);
  return [...new Set(lines.flatMap(([line]) => namesIn(line)))];
}

function namesIn(line: string): string[] {
  const quoted = [...line.matchAll(QUOTED)].map(([, a, b, c]) => a ?? b ?? c ?? '');
  if (quoted.length > 0) return quoted;
  return [...line.matchAll(DOTTED)].map(([name]) => name.replaceAll(/\.|::|\\/g, '/'));
}

const nameOf = (path: string): string => withoutEnding(posix.basename(path));
const withoutEnding = (path: string): string => path.replace(/(?<=[^/])\.[^./]+$/, '');

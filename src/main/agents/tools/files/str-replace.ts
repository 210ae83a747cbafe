/** The text after the change, or at how many places it could have been made; undefined at none. */
export type Replacement = { readonly text: string } | { readonly ambiguous: number } | undefined;

/**
 * Replaces the one place in a text that equals `old`. Where there is none, whole lines count that
 * differ in white space alone.
 */
export function applyStrReplace(text: string, old: string, replacement: string): Replacement {
  const exact = countPlaces(text, old);
  if (exact > 1) return { ambiguous: exact };
  if (exact === 1) {
    const at = text.indexOf(old);
    return { text: text.slice(0, at) + replacement + text.slice(at + old.length) };
  }
  const wanted = normalize(old);
  const alike = wanted ? countPlaces(normalize(text), wanted) : 0;
  if (alike > 1) return { ambiguous: alike };
  return alike === 1 ? replaceLines(text, old, replacement) : undefined;
}

/** Places that overlap each count. */
function countPlaces(text: string, wanted: string): number {
  let places = 0;
  for (let at = text.indexOf(wanted); at !== -1; at = text.indexOf(wanted, at + 1)) places++;
  return places;
}

const normalize = (text: string): string =>
  text
    .replace(/[ \t]+/g, ' ')
    .replace(/\n\s*\n/g, '\n')
    .trim();

function replaceLines(text: string, old: string, replacement: string): Replacement {
  const lines = text.split('\n');
  const trimmed = lines.map((line) => line.trim());
  const wanted = old.split('\n').map((line) => line.trim());
  const start = trimmed.findIndex((_line, at) =>
    wanted.every((line, index) => trimmed[at + index] === line),
  );
  if (start === -1) return undefined;
  lines.splice(start, wanted.length, ...(replacement ? [replacement] : []));
  return { text: lines.join('\n') };
}

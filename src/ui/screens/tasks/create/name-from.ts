import { startOf } from '#shared/text/start-of';

const MOST_CHARS = 80;

/** A name for a longer text: how it begins, cut between words. */
export function nameFrom(text: string): string {
  const line = (text.split('\n').find((each) => each.trim()) ?? '')
    .replace(/^[\s#>*-]+/, '')
    .trim();
  if (line.length <= MOST_CHARS) return line;
  const cut = startOf(line, MOST_CHARS);
  return `${cut.slice(0, Math.max(cut.lastIndexOf(' '), MOST_CHARS / 2)).trimEnd()}…`;
}

/**
 * Whether the whole value fits a pattern in which each `*` stands for any text, none included. Case
 * and surrounding blanks do not count. The time it takes grows with the two lengths only, whatever
 * the pattern.
 */
export function matchesWildcard(value: string, pattern: string): boolean {
  const text = value.trim().toLowerCase();
  const [start = '', ...parts] = pattern.toLowerCase().split('*');
  const end = parts.pop();
  if (end === undefined) return text === start;

  const limit = text.length - end.length;
  let position = start.length;
  if (position > limit || !text.startsWith(start) || !text.endsWith(end)) return false;
  for (const part of parts) {
    const found = text.indexOf(part, position);
    if (found === -1) return false;
    position = found + part.length;
  }
  return position <= limit;
}

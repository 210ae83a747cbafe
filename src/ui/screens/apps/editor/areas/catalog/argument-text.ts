const LONGEST_NAME = 120;
const LONGEST_VALUE = 10_000;

/** One argument a line, as "table: customers". Further lines of a value are indented. */
export const argumentsText = (values: Readonly<Record<string, string>> = {}): string =>
  Object.entries(values)
    .map(([name, value]) => `${name}: ${value.replaceAll('\n', '\n  ')}`)
    .join('\n');

/** Null for a text that says something else. */
export function parseArguments(text: string): Record<string, string> | null {
  const found = new Map<string, string>();
  let name = '';
  for (const line of text.trimEnd().split(/\r?\n/)) {
    const [, indented] = /^(?: {2}|\t)(.*)$/.exec(line) ?? [];
    const [, next, value] = /^([^\s:][^:]*):\s?(.*)$/.exec(line) ?? [];
    if (indented !== undefined && name) found.set(name, `${found.get(name)}\n${indented}`);
    else if (next !== undefined && value !== undefined) {
      name = next.trim();
      found.set(name, value);
    } else if (line.trim()) return null;
  }
  const fits = [...found].every(
    ([key, value]) => key.length <= LONGEST_NAME && value.length <= LONGEST_VALUE,
  );
  return fits ? Object.fromEntries(found) : null;
}

/** The names of the secrets that templates anywhere in a JSON value read, in order. */
export function secretNamesIn(value: unknown): string[] {
  const references = JSON.stringify(value).matchAll(/\{\{\s*secrets\.([A-Za-z_][\w.-]*)\s*\}\}/g);
  return [...new Set(Array.from(references, ([, name = '']) => name))].sort();
}

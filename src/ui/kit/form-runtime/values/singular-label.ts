/** The first ending that fits decides. */
const ENDINGS: readonly [RegExp, string][] = [
  [/tasks$/i, 'task'],
  [/items$/i, 'item'],
  [/entries$/i, 'entry'],
  [/(progress|status|address)$/i, '$1'],
  [/ies$/i, 'y'],
  // "Boxes" and "Addresses", but neither "Invoices" nor "Files".
  [/(x|ss|sh|ch|zz|tus)es$/i, '$1'],
  [/([^s])s$/i, '$1'],
];

/** What one entry of a list with this name is called. */
export function singularLabel(label: string | undefined): string {
  const name = label?.trim();
  if (!name) return 'item';
  const [ending, singular] = ENDINGS.find(([ending]) => ending.test(name)) ?? [];
  return ending ? name.replace(ending, singular ?? '') : name;
}

/**
 * Picks a colour from the category's name alone, so adding or reordering colours here changes
 * which one a category gets.
 */
const COLORS = [
  'var(--qx-primary)',
  'var(--qx-info)',
  'var(--qx-success)',
  'var(--qx-warning)',
  '#8b5cf6',
  '#06b6d4',
  '#ec4899',
  '#f97316',
  '#14b8a6',
  '#6366f1',
] as const;

/** Always the same one for a category, on every computer. */
export function categoryColorFor(category: string): string {
  const name = category.trim().toLowerCase();
  if (!name || name === 'general') return 'var(--qx-text-muted)';
  // The remainder keeps the sum an exact integer. For "ab" it is 97 * 31 + 98 = 3105, which picks
  // index 5 of the ten.
  const hash = [...name].reduce((sum, letter) => (sum * 31 + letter.charCodeAt(0)) % 2 ** 32, 0);
  return COLORS[hash % COLORS.length] ?? COLORS[0];
}

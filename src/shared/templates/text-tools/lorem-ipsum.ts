/**
 * Builds filler text by going round a fixed list of sentences, or the words taken from them, until
 * the wanted number is reached. The same count and unit give the same text each time.
 */
const SENTENCES = [
  'Lorem ipsum dolor sit amet, consectetur adipiscing elit.',
  'Sed do eiusmod tempor incididunt ut labore et dolore magna aliqua.',
  'Ut enim ad minim veniam, quis nostrud exercitation ullamco laboris nisi ut aliquip ex ea commodo consequat.',
  'Duis aute irure dolor in reprehenderit in voluptate velit esse cillum dolore eu fugiat nulla pariatur.',
  'Excepteur sint occaecat cupidatat non proident, sunt in culpa qui officia deserunt mollit anim id est laborum.',
];

const WORDS = SENTENCES.join(' ').replace(/[.,]/g, '').split(' ');

const MAX_COUNT = 500;

/** Filler text: so many words, paragraphs or, with any other unit, sentences. */
export function loremIpsum(count: number, unit: string): string {
  // NaN and 0 become 1 through `||`, negative numbers through the lower bound; 2.9 gives 2 and
  // 9000 gives 500.
  const length = Math.min(Math.max(Math.floor(count) || 1, 1), MAX_COUNT);
  const kind = unit.trim().toLowerCase();
  if (kind.startsWith('word')) return `${repeated(WORDS, length).join(' ')}.`;
  if (!kind.startsWith('paragraph')) return repeated(SENTENCES, length).join(' ');
  // Each paragraph starts one sentence further on, so neighbours differ and the sixth equals the
  // first.
  return Array.from({ length }, (_, index) =>
    repeated(SENTENCES, SENTENCES.length, index).join(' '),
  ).join('\n\n');
}

/** So many items, beginning again after the last. */
function repeated(items: readonly string[], length: number, start = 0): string[] {
  return Array.from({ length }, (_, index) => items[(start + index) % items.length] ?? '');
}

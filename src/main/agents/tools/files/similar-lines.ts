const CONTEXT_LINES = 5;

const wordsOf = (text: string): Set<string> => new Set(text.match(/[\p{L}\p{N}_$]+/gu));

/** The passage of a text that shares the rarest words with another one, from its first line on. */
export function similarLines(
  text: string,
  wanted: string,
  maxChars: number,
): { readonly from: number; readonly lines: readonly string[] } {
  const lines = text.split('\n');
  const known = wordsOf(wanted);
  const shared = lines.map((line) => [...wordsOf(line)].filter((word) => known.has(word)));
  const places = new Map<string, number>();
  for (const word of shared.flat()) places.set(word, (places.get(word) ?? 0) + 1);
  const scores = shared.map((words) =>
    words.reduce((sum, word) => sum + 1 / (places.get(word) ?? 1), 0),
  );

  const size = wanted.split('\n').length;
  let score = 0;
  let best = { score: 0, start: 0 };
  for (const [index, more] of scores.entries()) {
    score += more - (scores[index - size] ?? 0);
    // Sums of fractions are never quite the same twice.
    if (score > best.score + 1e-9) best = { score, start: Math.max(0, index - size + 1) };
  }
  const from = Math.max(0, best.start - CONTEXT_LINES);
  const found: string[] = [];
  let room = maxChars;
  for (const line of lines.slice(from, best.start + size + CONTEXT_LINES)) {
    room -= line.length + 1;
    if (room < 0) break;
    found.push(line);
  }
  return { from: from + 1, lines: found };
}

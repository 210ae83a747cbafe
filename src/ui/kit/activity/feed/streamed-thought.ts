const THOUGHT = /"thought"\s*:\s*"([^"\\]*(?:\\.[^"\\]*)*)/s;
const ESCAPED: Readonly<Record<string, string>> = { n: '\n', '"': '"', '\\': '\\' };

/**
 * The reasoning in what a model has written so far. Agents answer with one JSON object that has it
 * in a field; any other text is reasoning as a whole.
 */
export function streamedThought(text: string): string {
  const start = text.trimStart();
  if (!start.startsWith('{') && !start.startsWith('```')) return text;
  const [, thought = ''] = THOUGHT.exec(text) ?? [];
  return thought.replace(/\\(.)/gs, (escape, letter: string) => ESCAPED[letter] ?? escape);
}

/**
 * The first JSON object or list in a model's answer, which may stand between prose, in a code fence
 * or after stray brackets.
 */
export function extractJson(text: string): unknown {
  const closings = new Map<number, number>();
  for (const { index: start } of text.matchAll(/[{[]/g)) {
    if (!closings.has(start)) findClosings(text, start, closings);
    const end = closings.get(start) ?? NEVER_CLOSED;
    if (end === NEVER_CLOSED) continue;
    try {
      return JSON.parse(text.slice(start, end + 1));
    } catch {
      // The next bracket may stand inside this one.
    }
  }
  throw new Error('AI response did not contain valid JSON.');
}

const NEVER_CLOSED = -1;

/**
 * Notes where each bracket from `start` on closes, if it does. Brackets inside JSON strings do not
 * count, and each kind is balanced by itself. One pass serves all brackets but those that it took
 * for a part of a string, so a long answer of nothing but brackets takes no longer than any other.
 */
function findClosings(text: string, start: number, closings: Map<number, number>): void {
  const braces: number[] = [];
  const squares: number[] = [];
  let inString = false;
  for (let index = start; index < text.length; index++) {
    const char = text[index];
    if (char === '"') inString = !inString;
    else if (inString) {
      if (char === '\\') index++;
    } else if (char === '{' || char === '[') {
      (char === '{' ? braces : squares).push(index);
      closings.set(index, NEVER_CLOSED);
    } else if (char === '}' || char === ']') {
      const opening = (char === '}' ? braces : squares).pop();
      if (opening !== undefined) closings.set(opening, index);
    }
  }
}

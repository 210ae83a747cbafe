/** Far more than a person can read through, and little enough to be checked in a moment. */
const MAX_STEPS = 1000;
const MAX_LEVELS = 60;
const MAX_CHARACTERS = 1_000_000;
/** What a value takes at least in a JSON text, with the comma behind it. */
const SHORTEST_VALUE = 2;

const TOO_LARGE = 'The AI answered with a workflow that is too large. Ask for a smaller one.';

/** The text of a model's answer, if it is short enough to be read on the main loop. */
export function readableAnswer(text: string): string {
  if (text.length > MAX_CHARACTERS) throw new Error(TOO_LARGE);
  return text;
}

/** Refuses a JSON value that nobody could work with, before anything walks through it. */
export function assertWorkableSize(answer: unknown): void {
  let characters = 0;
  let steps = 0;
  const rest: { value: unknown; level: number }[] = [{ value: answer, level: 1 }];
  for (let next = rest.pop(); next; next = rest.pop()) {
    const { value, level } = next;
    characters += typeof value === 'string' ? value.length : SHORTEST_VALUE;
    if (typeof value === 'object' && value !== null) {
      for (const [key, field] of Object.entries(value)) {
        if ((key === 'steps' || key === 'loopBody') && Array.isArray(field)) steps += field.length;
        rest.push({ value: field, level: level + 1 });
      }
    }
    if (characters > MAX_CHARACTERS || steps > MAX_STEPS || level > MAX_LEVELS) {
      throw new Error(TOO_LARGE);
    }
  }
}

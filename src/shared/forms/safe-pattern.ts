const LONGEST_PATTERN = 256;

/** A group that repeats something and is itself repeated can take for ever. */
const NESTED_REPETITION = /\([^)+*]*[+*][^)]*\)[+*{]/;
const BACK_REFERENCE = /\\[1-9]/;

/** The engine that never takes long knows no lookaround, so nothing else there may take long. */
const LOOKAROUND = /\(\?<?[=!]/;
const REPEATED_GROUP = /\)[+*{]/;

/** Whether a form may test values with the pattern. */
export const isSafePattern = (pattern: string): boolean =>
  pattern !== '' &&
  pattern.length <= LONGEST_PATTERN &&
  !NESTED_REPETITION.test(pattern) &&
  !BACK_REFERENCE.test(pattern) &&
  !(LOOKAROUND.test(pattern) && REPEATED_GROUP.test(pattern)) &&
  compiled(pattern) !== undefined;

/** A pattern that is not safe judges nothing: the form's health says what is wrong with it. */
export const matchesPattern = (pattern: string, text: string): boolean =>
  !isSafePattern(pattern) || compiled(pattern)?.test(text) !== false;

function compiled(pattern: string): RegExp | undefined {
  try {
    return new RegExp(pattern);
  } catch {
    return undefined;
  }
}

/** The value when it is exactly one of the allowed ones, else the fallback. */
export function oneOf<Choice extends string>(
  value: unknown,
  allowed: readonly Choice[],
  fallback: Choice,
): Choice {
  return allowed.find((choice) => choice === value) ?? fallback;
}

/** What a failure says for itself, or the fallback where it says nothing. */
export function failureText(failure: unknown, fallback: string): string {
  const text = failure instanceof Error ? failure.message : failure;
  return typeof text === 'string' && text ? text : fallback;
}

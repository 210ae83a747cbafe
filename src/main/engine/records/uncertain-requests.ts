const enumeration = new Intl.ListFormat('en-GB');

/** What to tell of steps that had sent what must not be sent twice, and got no answer. */
export function mayHaveArrived(stepNames: readonly string[]): string {
  const names = enumeration.format(stepNames.map((name) => `"${name}"`));
  return stepNames.length === 1
    ? `${names} was sending its request, which may have arrived. Look there first: a retry sends it again.`
    : `${names} were sending their requests, which may have arrived. Look there first: a retry sends them again.`;
}

/** A status as a sentence begins: "GENERATING_TASKS" is "Generating tasks". */
export function statusText(status: string): string {
  const text = status.replaceAll('_', ' ').toLowerCase();
  return `${text.charAt(0).toUpperCase()}${text.slice(1)}`;
}

/** The terminal that the application was started from, for what cannot go through the log. */
export const terminal: Pick<Console, 'info' | 'warn' | 'error'> = console;

/**
 * Lets the application outlive its terminal. Writing to one that has closed fails a moment later, as
 * an error that nobody caught; reporting that would write again.
 */
export function outliveTerminal(): void {
  for (const output of [process.stdout, process.stderr]) output.on('error', () => {});
}

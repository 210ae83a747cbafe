/** The terminal that the application was started from, for what cannot go through the log. */
export const terminal: Pick<Console, 'info' | 'warn' | 'error'> = console;

const MAX_NAME = 70;

/** How a task is called that a message started. */
export const taskName = (message: string): string =>
  message.slice(0, MAX_NAME).replace(/\s+/g, ' ').trim();

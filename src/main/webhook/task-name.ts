import { startOf } from '#shared/text/start-of';

const MAX_NAME = 70;

/** How a task is called that a message started. */
export const taskName = (message: string): string =>
  startOf(message, MAX_NAME).replace(/\s+/g, ' ').trim();

import { messageOf, NonRetryableError } from '#shared/errors';

/** Reads what a step is told to do. What is written wrong stays wrong: such a step ends at once. */
export function readForGood<Result>(read: () => Result): Result {
  try {
    return read();
  } catch (error) {
    throw new NonRetryableError(messageOf(error), { cause: error });
  }
}

/** Timed out, too early, too many requests. */
const TEMPORARY_REFUSALS = [408, 425, 429];

/** Whether a server would answer the same request in the same way. */
export const isRefusal = (status: number): boolean =>
  status >= 400 && status < 500 && !TEMPORARY_REFUSALS.includes(status);

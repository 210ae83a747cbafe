import { type Context, createContext, Script } from 'node:vm';

import { isRecord } from '#shared/workflow/json-value';

const call = new Script('run()');
let context: Context | undefined;

/** Work on the main loop was stopped, since it took longer than it may. */
export class TimeLimitError extends Error {
  override readonly name = 'TimeLimitError';
}

/**
 * Runs synchronous work and stops it after so many milliseconds, even in the middle of a regular
 * expression. What is stopped gets no chance to clean up, so give it only work on values of its own.
 */
export function stopAfter<Result>(milliseconds: number, run: () => Result): Result {
  context ??= createContext();
  context.run = run;
  try {
    return call.runInContext(context, { timeout: milliseconds, displayErrors: false });
  } catch (error) {
    if (isRecord(error) && error.code === 'ERR_SCRIPT_EXECUTION_TIMEOUT') {
      throw new TimeLimitError(`Stopped after ${milliseconds} ms.`);
    }
    throw error;
  } finally {
    context.run = undefined;
  }
}

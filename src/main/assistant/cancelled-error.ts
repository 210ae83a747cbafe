/*
 * Gives a stopped answer its own error, marked by a fixed name and code.
 */
import { ASSISTANT_CANCELLED } from '#shared/records/assistant';

/** The user stopped the answer. */
export class AssistantCancelledError extends Error {
  override readonly name = 'AssistantCancelledError';
  readonly code = ASSISTANT_CANCELLED;

  constructor() {
    super('Stopped.');
  }
}

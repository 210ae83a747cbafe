/** A workflow definition that breaks the rules, with everything that was found. */
export class ValidationError extends Error {
  override readonly name = 'ValidationError';

  constructor(
    message: string,
    readonly result: { readonly errors: readonly { readonly message: string }[] },
  ) {
    super(message);
  }
}

/** The marketplace did not answer, or answered with a server error. */
export class MarketplaceUnavailableError extends Error {
  override readonly name = 'MarketplaceUnavailableError';

  constructor(
    message: string,
    /** The HTTP status, when there was an answer. */
    readonly status?: number,
    options?: ErrorOptions,
  ) {
    super(message, options);
  }
}

export const AI_NOT_CONFIGURED_CODE = 'AI_NOT_CONFIGURED';
export const AI_NOT_CONFIGURED_MESSAGE =
  'No AI agent is configured. Add an agent on the AI Agents page and test it so Orvane can verify a working model.';

export class AiNotConfiguredError extends Error {
  override readonly name = 'AiNotConfiguredError';
  readonly code = AI_NOT_CONFIGURED_CODE;

  constructor(message = AI_NOT_CONFIGURED_MESSAGE) {
    super(message);
  }
}

/** A failure that another attempt cannot cure: the step ends at once. */
export class NonRetryableError extends Error {
  override readonly name = 'NonRetryableError';
}

/** What a caught value says: anything can be thrown, not only errors. */
export const messageOf = (thrown: unknown): string =>
  thrown instanceof Error ? thrown.message : String(thrown);

export const toError = (thrown: unknown): Error =>
  thrown instanceof Error ? thrown : new Error(String(thrown));

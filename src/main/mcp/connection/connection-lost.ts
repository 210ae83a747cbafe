/**
 * What became of a request whose connection failed: the server never got it, it no longer knows the
 * session that the request belongs to, or nobody can tell whether it was carried out.
 */
type Fate = 'unsent' | 'session-over' | 'unknown';

/** A request got no answer because its connection failed, not because the server refused. */
export class ConnectionLostError extends Error {
  override readonly name = 'ConnectionLostError';

  constructor(
    message: string,
    readonly fate: Fate,
    options?: ErrorOptions,
  ) {
    super(message, options);
  }
}

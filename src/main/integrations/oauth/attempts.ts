import { randomBytes } from 'node:crypto';

import { type CallbackPage, listenForCallback } from '../../http/callback-listener';
import { createPkcePair } from '../../http/proof-key';
import { connectionOf, endAttempt, isCurrent } from './connections';

const ATTEMPT_LIFE_MS = 5 * 60_000;

interface AttemptOptions {
  /** Receives every address that the browser comes back to. Its failure is shown there. */
  readonly onCallback: (url: string) => Promise<unknown>;
  readonly page?: CallbackPage;
  /** Told to the user when the browser did not come back. */
  readonly timedOut: string;
}

export interface OpenedAttempt {
  /** What the provider's page is opened with. */
  readonly redirectUri: string;
  readonly state: string;
  readonly challenge: string;
  readonly expiresAt: string;
}

/** Waits for the browser to come back, for 5 minutes. An earlier attempt of the same owner ends. */
export async function openAttempt(
  ownerId: string,
  { onCallback, page, timedOut }: AttemptOptions,
): Promise<OpenedAttempt> {
  const connection = connectionOf(ownerId);
  const replaceOther = () =>
    endAttempt(connection, 'A newer OAuth connection attempt replaced this one.');
  replaceOther();

  const state = randomBytes(32).toString('base64url');
  const { verifier, challenge } = createPkcePair();
  const endThis = (problem: string) => {
    if (connection.attempt?.state === state) endAttempt(connection, problem);
  };
  const listener = await listenForCallback(
    onCallback,
    () => endThis('The local OAuth callback listener stopped unexpectedly.'),
    page,
  );
  if (!isCurrent(ownerId, connection)) {
    listener.close();
    throw new Error('The sign-in was cancelled. Start the connection again.');
  }
  // Another one may have begun in the meantime.
  replaceOther();

  const timer = setTimeout(() => endThis(timedOut), ATTEMPT_LIFE_MS).unref();
  const expiresAt = Date.now() + ATTEMPT_LIFE_MS;
  connection.attempt = { state, verifier, expiresAt, listener, timer };
  connection.problem = undefined;
  return {
    redirectUri: listener.redirectUri,
    state,
    challenge,
    expiresAt: new Date(expiresAt).toISOString(),
  };
}

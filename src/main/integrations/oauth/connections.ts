import type { CallbackListener } from '../../http/callback-listener';
import { storedTokens } from './stored-connection';

/** A sign-in that the user was sent to the browser for. */
export interface SignInAttempt {
  readonly state: string;
  readonly verifier: string;
  readonly expiresAt: number;
  readonly listener: CallbackListener;
  readonly timer: NodeJS.Timeout;
}

/**
 * What is known of a connector's sign-in until the application ends. Whatever takes the stored tokens
 * away, or replaces them, begins a new one: what was still under way then comes too late.
 */
export interface Connection {
  attempt?: SignInAttempt | undefined;
  refresh?: Promise<string> | undefined;
  /** Why the last attempt or refresh did not succeed. */
  problem?: { readonly message: string; readonly isRefusal: boolean } | undefined;
}

const connections = new Map<string, Connection>();

export function connectionOf(integrationId: string): Connection {
  const connection = connections.get(integrationId) ?? {};
  connections.set(integrationId, connection);
  return connection;
}

export const isCurrent = (integrationId: string, connection: Connection): boolean =>
  connections.get(integrationId) === connection;

export const connectionByState = (state: string): [string, Connection] | undefined =>
  [...connections].find(([, { attempt }]) => attempt?.state === state);

/** Nobody can finish it any more. */
export function endAttempt(connection: Connection, problem?: string): void {
  const { attempt } = connection;
  if (!attempt) return;
  clearTimeout(attempt.timer);
  attempt.listener.close();
  connection.attempt = undefined;
  if (problem) connection.problem = { message: problem, isRefusal: false };
}

/** After other tokens were stored: a refresh of the older ones must not replace them. */
export function replaceConnection(integrationId: string): void {
  const { attempt } = connectionOf(integrationId);
  connections.set(integrationId, { attempt });
}

/** Removes the tokens, and all that could still bring some. */
export function dropTokens(integrationId: string): void {
  storedTokens.remove(integrationId);
  forgetConnection(integrationId);
}

export function forgetConnection(integrationId: string): void {
  const connection = connections.get(integrationId);
  if (connection) endAttempt(connection);
  connections.delete(integrationId);
}

export function forgetAllConnections(): void {
  for (const integrationId of connections.keys()) forgetConnection(integrationId);
}

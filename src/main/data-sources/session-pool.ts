import { setTimeout as delay } from 'node:timers/promises';

import { messageOf, NonRetryableError } from '#shared/errors';

import { sha256 } from '../core/crypto';
import { createLogger } from '../core/logger';
import type { DatabaseDriver, DatabaseSession } from './engines/engine';
import { driverFor } from './engines/drivers';
import {
  DatabaseQueryTimeoutError,
  isQueryInterruption,
  QUERY_TIMEOUT_MS,
  unlessInterrupted,
} from './interruptions';
import type { ResolvedDatabaseConnection } from './resolved-connection';

const MAX_SESSIONS = 4;
const IDLE_MS = 60_000;
/** What a server gets to say how a change ended that it was asked to stop. */
const STOP_ANSWER_MS = 5000;

const log = createLogger('data-sources');

export interface SessionUse {
  readonly signal?: AbortSignal;
  /** The work changes data, so how it ended must be known. */
  readonly writes?: boolean;
  /** The work may leave the session changed, so nobody else gets it. */
  readonly leavesTraces?: boolean;
}

/** Sessions that work for somebody. */
const busy = new Set<DatabaseSession>();
const stopping = new Map<DatabaseSession, Promise<void>>();

/** Asks once. A server works on for clients that have gone, unless it is told. */
function stopStatement(session: DatabaseSession): Promise<void> {
  const asked = stopping.get(session);
  if (asked) return asked;
  const heard = session
    .cancel()
    .catch((error: unknown) => {
      log.debug('A database did not take the request to stop', { error });
    })
    .finally(() => stopping.delete(session));
  stopping.set(session, heard);
  return heard;
}

/** The sessions with one database as one user. A session serves one caller, and only while it is sound. */
class SessionPool {
  readonly #connection: ResolvedDatabaseConnection;
  readonly #driver: DatabaseDriver;
  readonly #idle = new Set<DatabaseSession>();
  readonly #waiting = new Set<() => void>();
  #inUse = 0;
  #closed = false;
  #idleTimer: NodeJS.Timeout | undefined;

  constructor(connection: ResolvedDatabaseConnection) {
    this.#connection = connection;
    this.#driver = driverFor(connection.engine);
  }

  async use<Result>(
    work: (session: DatabaseSession) => Promise<Result>,
    { signal, writes = false, leavesTraces = false }: SessionUse,
  ): Promise<Result> {
    clearTimeout(this.#idleTimer);
    await this.#place(signal);
    let session: DatabaseSession | undefined;
    let sound = false;
    try {
      session = await this.#session(signal);
      busy.add(session);
      const running = work(session);
      try {
        const result = await unlessInterrupted(running, this.#tooLate(), signal);
        sound = !leavesTraces;
        return result;
      } catch (error) {
        if (isQueryInterruption(error)) {
          const heard = stopStatement(session);
          if (writes) return await this.#outcome(running, error);
          // The session stays open until the server has heard that it may stop.
          const stopped = session;
          busy.delete(session);
          session = undefined;
          void Promise.race([heard, delay(STOP_ANSWER_MS, undefined, { ref: false })]).then(() =>
            stopped.close(),
          );
        } else if (writes && session.ended) throw this.#uncertain(error);
        throw error;
      }
    } finally {
      if (session) busy.delete(session);
      if (session && sound && !this.#closed && !session.ended) this.#idle.add(session);
      else session?.close();
      this.#leave();
    }
  }

  /** Sessions in use end with their work. */
  close(): void {
    this.#closed = true;
    clearTimeout(this.#idleTimer);
    for (const session of this.#idle) session.close();
    this.#idle.clear();
  }

  readonly #tooLate = () => new DatabaseQueryTimeoutError(this.#driver.label);

  async #place(signal: AbortSignal | undefined): Promise<void> {
    if (this.#inUse >= MAX_SESSIONS) {
      const { promise, resolve } = Promise.withResolvers<void>();
      this.#waiting.add(resolve);
      try {
        await unlessInterrupted(promise, this.#tooLate(), signal);
      } catch (error) {
        // A place that was given at the same moment goes to the next.
        if (!this.#waiting.delete(resolve)) this.#leave();
        throw error;
      }
      return;
    }
    this.#inUse++;
  }

  /** Whoever waits longest takes the place over. */
  #leave(): void {
    const [next] = this.#waiting;
    if (next) {
      this.#waiting.delete(next);
      next();
      return;
    }
    this.#inUse--;
    if (this.#inUse > 0) return;
    clearTimeout(this.#idleTimer);
    this.#idleTimer = setTimeout(() => forget(this), IDLE_MS).unref();
  }

  async #session(signal: AbortSignal | undefined): Promise<DatabaseSession> {
    for (const session of this.#idle) {
      this.#idle.delete(session);
      if (!session.ended) return session;
    }
    const { label } = this.#driver;
    const connecting = this.#driver.connect(this.#connection).catch((error: unknown) => {
      if (Object(error).code === 'ETIMEDOUT') throw new Error(`${label} did not answer. ${REACH}`);
      return failToConnect(error);
    });
    const tooLate = `${label} did not answer within ${QUERY_TIMEOUT_MS / 1000} seconds. ${REACH}`;
    try {
      return await unlessInterrupted(connecting, tooLate, signal);
    } catch (error) {
      connecting.then(
        (late) => late.close(),
        () => {},
      );
      throw error;
    }
  }

  /** How a change ended that ran out of time: it may have been made at the last moment. */
  async #outcome<Result>(running: Promise<Result>, reason: unknown): Promise<Result> {
    const ended = running.then(
      (result) => ({ result }),
      () => 'refused' as const,
    );
    const outcome = await Promise.race([ended, delay(STOP_ANSWER_MS, undefined, { ref: false })]);
    if (!outcome) throw this.#uncertain(reason);
    if (outcome === 'refused') throw reason;
    return outcome.result;
  }

  #uncertain(cause: unknown): Error {
    return new NonRetryableError(
      `The connection to ${this.#driver.label} broke off during a change. It may have been made: look at the data before you run this again.`,
      { cause },
    );
  }
}

/**
 * Fails with what the network said: clients keep that in a cause, or in one error for each address.
 * Their codes stay behind, since those of this machine's own failures look the same.
 */
function failToConnect(error: unknown): never {
  let reason = error;
  for (let inner = error; inner instanceof Error;) {
    reason = inner;
    inner = inner instanceof AggregateError ? inner.errors[0] : inner.cause;
  }
  const [outer, inner] = [messageOf(error), messageOf(reason)];
  const parts = outer.includes(inner) ? [outer] : [outer, inner].filter(Boolean);
  throw new Error(parts.join(': '), { cause: error });
}

const REACH = 'Check the host and the port, and that this machine may reach them.';

const pools = new Map<string, SessionPool>();

/** Runs the work in a session of its own. One that was interrupted, or failed, is never used again. */
export function withSession<Result>(
  connection: ResolvedDatabaseConnection,
  work: (session: DatabaseSession) => Promise<Result>,
  use: SessionUse = {},
): Promise<Result> {
  const key = keyOf(connection);
  let pool = pools.get(key);
  if (!pool) pools.set(key, (pool = new SessionPool(connection)));
  return pool.use(work, use);
}

/** Ends the sessions that were opened with these settings. */
export function closeSessionsOf(connection: ResolvedDatabaseConnection): void {
  const pool = pools.get(keyOf(connection));
  if (pool) forget(pool);
}

/** Resolves once no database works for Orvane any more. */
export async function closeAllSessions(): Promise<void> {
  for (const pool of pools.values()) forget(pool);
  for (const session of busy) void stopStatement(session);
  await Promise.all(stopping.values());
}

function forget(pool: SessionPool): void {
  for (const [key, known] of pools) if (known === pool) pools.delete(key);
  pool.close();
}

/** A changed password never gets a session that was opened with the old one. */
const keyOf = (connection: ResolvedDatabaseConnection): string => {
  const { engine, host, port, database, username, sslMode, filePath, password } = connection;
  return sha256(
    JSON.stringify([engine, host, port, database, username, sslMode, filePath, password]),
  );
};

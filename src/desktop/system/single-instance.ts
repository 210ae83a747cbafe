import { once } from 'node:events';
import { mkdirSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { connect, createServer } from 'node:net';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { createInterface } from 'node:readline';
import { DatabaseSync } from 'node:sqlite';
import { text } from 'node:stream/consumers';
import { setTimeout as delay } from 'node:timers/promises';

import type { SecondLaunch, Subscribe } from '../desktop';
import { createEventSource, isRefused } from './event-source';

/** How long a later launch waits for an instance that is just starting or ending. */
const PATIENCE_MS = 10_000;
const RECEIVED = 'received';

type Launch = Omit<SecondLaunch, 'refuse'>;

export interface SingleInstance {
  /**
   * Takes the lock of a user-data folder, and holds it until the process ends, however it ends.
   * Answers false once the instance that holds the lock has received this launch; rejects when it
   * does not answer.
   */
  request(userData: string, launch: Launch): Promise<boolean>;
  readonly onSecondInstance: Subscribe<SecondLaunch>;
}

export function createSingleInstance(): SingleInstance {
  const secondInstance = createEventSource<SecondLaunch>();
  /** Launches that came before anybody listened. */
  let early: Launch[] | undefined = [];

  /** Answers false when this instance cannot take the launch over. */
  function receive(launch: Launch): boolean {
    if (!early) return !isRefused(({ refuse }) => secondInstance.emit({ ...launch, refuse }));
    early.push(launch);
    return true;
  }

  async function request(userData: string, launch: Launch): Promise<boolean> {
    // Only this user may read the folder, and with it the address at which launches are received.
    const folder = join(userData, 'instance');
    mkdirSync(folder, { recursive: true, mode: 0o700 });
    const addressFile = join(folder, 'address');

    for (const end = Date.now() + PATIENCE_MS; Date.now() < end; await delay(100)) {
      const lock = takeLock(join(folder, 'lock'));
      if (lock) {
        // The reference keeps the lock: a database that nothing refers to is closed.
        process.once('exit', () => lock.close());
        writeFileSync(addressFile, await receiveLaunches(receive), { mode: 0o600 });
        return true;
      }
      if (await handOver(addressFile, launch)) return false;
    }
    throw new Error('Orvane is already running but does not answer. End it and start again.');
  }
  return {
    request,
    onSecondInstance(listener) {
      const stop = secondInstance.on(listener);
      const waiting = early ?? [];
      early = undefined;
      waiting.forEach(receive);
      return stop;
    },
  };
}

/**
 * SQLite locks its file through the system, which takes the lock back from a process that crashed.
 * Node itself offers no such lock.
 */
function takeLock(file: string): DatabaseSync | undefined {
  const database = new DatabaseSync(file, { timeout: 0 });
  try {
    database.exec('BEGIN EXCLUSIVE');
    return database;
  } catch (failure) {
    database.close();
    if (isBusy(failure)) return undefined;
    throw failure;
  }
}

function isBusy(failure: unknown): boolean {
  const SQLITE_BUSY = 5;
  return failure instanceof Error && 'errcode' in failure && failure.errcode === SQLITE_BUSY;
}

/** Listens for later launches at an address that only this user can reach, and returns it. */
async function receiveLaunches(receive: (launch: Launch) => boolean): Promise<string> {
  const folder = mkdtempSync(join(tmpdir(), 'orvane-'));
  const address =
    process.platform === 'win32'
      ? `\\\\.\\pipe\\${folder.replaceAll(/[^\w-]+/g, '-')}`
      : join(folder, 'launches');
  const server = createServer((socket) => {
    socket.on('error', () => socket.destroy());
    createInterface({ input: socket }).once('line', (line) => {
      const launch = parseLaunch(line);
      // Silence tells the sender that nobody took it over.
      if (launch && receive(launch)) socket.end(RECEIVED);
      else socket.destroy();
    });
  });
  server.listen(address).unref();
  await once(server, 'listening');
  process.once('exit', () => rmSync(folder, { recursive: true, force: true }));
  return address;
}

function parseLaunch(line: string): Launch | undefined {
  try {
    const launch: unknown = JSON.parse(line);
    return isLaunch(launch) ? launch : undefined;
  } catch {
    return undefined;
  }
}

/** Written out, because a start waits for this module and would wait for a schema library too. */
function isLaunch(value: unknown): value is Launch {
  const { args, folder }: Partial<Record<keyof Launch, unknown>> = Object(value);
  return (
    typeof folder === 'string' &&
    Array.isArray(args) &&
    args.every((argument) => typeof argument === 'string')
  );
}

/** Hands a launch to the instance that holds the lock; false when none received it. */
async function handOver(addressFile: string, launch: Launch): Promise<boolean> {
  try {
    const socket = connect(readFileSync(addressFile, 'utf8'));
    socket.setTimeout(2000, () => socket.destroy());
    socket.write(`${JSON.stringify(launch)}\n`);
    return (await text(socket)) === RECEIVED;
  } catch {
    return false;
  }
}

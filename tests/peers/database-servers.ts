/*
 * Runs real PostgreSQL and MariaDB servers for tests, each with a new temporary data folder and a
 * free port on loopback. Both starters follow one order: prepare the folder, create the system
 * tables, spawn the server, then wait until its error output says that it is ready. Only then do
 * they return the login details, with a stop function that ends the process and removes the
 * folder.
 */
import { execFileSync, spawn, type ChildProcess } from 'node:child_process';
import { chownSync, existsSync, mkdtempSync, readdirSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { setTimeout as delay } from 'node:timers/promises';

import { freePort } from '../../src/main/workspaces/run/ports';

/** A database server for the tests of a file, on this machine alone. */
export interface DatabaseServer {
  readonly port: number;
  readonly database: string;
  readonly username: string;
  readonly password: string;
  /**
   * Resolves once the process has ended and its data folder is gone.
   */
  stop(): Promise<void>;
}

const PROGRAMS = '/usr/lib/postgresql';
/**
 * Takes the last listed version that has initdb, so a folder without the server programs is passed
 * over.
 */
const postgresPrograms = existsSync(PROGRAMS)
  ? readdirSync(PROGRAMS)
      .map((version) => join(PROGRAMS, version, 'bin'))
      .findLast((folder) => existsSync(join(folder, 'initdb')))
  : undefined;

/**
 * Tests can ask this before starting a server. Without a folder found here, the start would look
 * for initdb on the PATH.
 */
export const hasPostgres = postgresPrograms !== undefined;
export const hasMariadb = existsSync('/usr/sbin/mariadbd');

/** It refuses to run as root, and runs as its own user then. */
export async function startPostgres(): Promise<DatabaseServer> {
  const bin = postgresPrograms ?? '';
  // The folder of the tests is closed to other users.
  const data = mkdtempSync('/tmp/orvane-postgres-');
  const user = process.getuid?.() === 0 ? idsOf('postgres') : undefined;
  // The new folder belongs to root and is closed to others, so without this initdb could not write
  // to it as the other user.
  if (user) chownSync(data, user.uid, user.gid);
  execFileSync(
    join(bin, 'initdb'),
    [
      '--pgdata',
      data,
      '--username=tester',
      '--auth=trust',
      '--no-sync',
      '--locale=C',
      '-E',
      'UTF8',
    ],
    { ...user, stdio: 'ignore', cwd: data },
  );
  const port = await freePort();
  // The socket goes into the data folder too, which keeps servers apart, and -F does without
  // flushing to disk, as the data need not outlive a crash.
  const server = spawn(
    join(bin, 'postgres'),
    ['-D', data, '-p', `${port}`, '-k', data, '-c', 'listen_addresses=127.0.0.1', '-F'],
    { ...user, stdio: ['ignore', 'ignore', 'pipe'], cwd: data },
  );
  await said(server, 'ready to accept connections');
  return {
    port,
    database: 'postgres',
    username: 'tester',
    password: 'any',
    stop: () => stop(server, data),
  };
}

export async function startMariadb(): Promise<DatabaseServer> {
  const data = mkdtempSync(join(tmpdir(), 'mariadb-'));
  // MariaDB starts as root only when told so explicitly.
  const root = process.getuid?.() === 0 ? ['--user=root'] : [];
  // Each server that starts deletes the temporary tables of any other in the same folder.
  const options = ['--no-defaults', `--datadir=${data}`, `--tmpdir=${data}`, ...root];
  // The normal method lets root log in with an empty password, which the returned login relies on.
  execFileSync(
    'mariadb-install-db',
    [...options, '--skip-test-db', '--auth-root-authentication-method=normal'],
    { stdio: 'ignore' },
  );
  const port = await freePort();
  const server = spawn(
    '/usr/sbin/mariadbd',
    [
      ...options,
      `--port=${port}`,
      '--bind-address=127.0.0.1',
      `--socket=${join(data, 'socket')}`,
      '--innodb-flush-log-at-trx-commit=0',
    ],
    { stdio: ['ignore', 'ignore', 'pipe'] },
  );
  await said(server, 'ready for connections');
  const client = ['--no-defaults', '--user=root', `--socket=${join(data, 'socket')}`];
  // This needs a running server, so it comes after the wait. It goes through the socket, not the
  // port.
  execFileSync('mariadb', [...client, '-e', 'CREATE DATABASE orvane']);
  return {
    port,
    database: 'orvane',
    username: 'root',
    password: '',
    stop: () => stop(server, data),
  };
}

function idsOf(user: string): { uid: number; gid: number } {
  const id = (option: string) => Number(execFileSync('id', [option, user], { encoding: 'utf8' }));
  return { uid: id('-u'), gid: id('-g') };
}

/**
 * Checks every 50 ms, up to 600 times, so a start has about 30 seconds. A server that exits sooner
 * ends the wait early, and the error carries the last 2000 characters of its output.
 */
async function said(server: ChildProcess, words: string): Promise<void> {
  let output = '';
  // The listener stays after the wait, so the pipe keeps being emptied and cannot fill up and
  // block the server.
  server.stderr?.setEncoding('utf8').on('data', (text: string) => (output += text));
  for (let tries = 0; tries < 600; tries++) {
    if (output.includes(words)) return;
    if (server.exitCode !== null) break;
    await delay(50);
  }
  server.kill('SIGKILL');
  throw new Error(`The database server did not start: ${output.slice(-2000)}`);
}

async function stop(server: ChildProcess, data: string): Promise<void> {
  // For a process that has already ended, the exit event would not come again and the wait would
  // never finish.
  if (server.exitCode === null && !server.signalCode) {
    // PostgreSQL ends its other processes on this signal, as MariaDB ends itself.
    server.kill('SIGQUIT');
    await new Promise((resolve) => server.once('exit', resolve));
  }
  // Only after the exit, because a running server still writes to this folder.
  rmSync(data, { recursive: true, force: true, maxRetries: 5 });
}

/*
 * Runs the whole installation against a publisher that the tests start themselves, with
 * environment variables steering the code there. Each test gets an empty home folder and a free
 * port, collects the progress in one list and reads the outcome from that list, the disk and the
 * error file of the runtime. The tests run on Linux only, as they work through the Linux install
 * script.
 */
import { existsSync, mkdirSync, readdirSync, readFileSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';

import { afterAll, afterEach, beforeAll, beforeEach, expect, it, vi } from 'vitest';

import type { OllamaRuntimeProgress } from '#shared/records/local-model';

import { startPublisher, type Publisher } from '../../../tests/peers/local-runtime/publisher';
import { trustLocalServers } from '../../../tests/peers/trust-local-servers';
import { getAppPaths } from '../core/paths';
import { useTemporaryDatabase } from '../database/database.fixture';
import { cancelRuntimeInstall, installOllamaRuntime } from './install-runtime';
import { freePort } from '../workspaces/run/ports';
import { checkHealth } from './runtime-health';
import { getLocalDaemonBaseUrl } from '../providers/runtime/runtime-target';

const folder = useTemporaryDatabase();
trustLocalServers();

let publisher: Publisher;
let told: OllamaRuntimeProgress[];
/**
 * A Set keeps first appearances in order, so repeated downloading reports count as one word.
 */
const statuses = () => [...new Set(told.map(({ status }) => status))].join(' ');
const install = () => installOllamaRuntime((progress) => told.push(progress));

beforeAll(async () => {
  publisher = await startPublisher();
});
afterAll(() => publisher.stop());

beforeEach(async () => {
  told = [];
  const home = join(folder, crypto.randomUUID());
  mkdirSync(home);
  mkdirSync(getAppPaths().logs, { recursive: true });
  // TMPDIR is the new home as well, so the first test can see from one listing that the temporary
  // download folder is gone and '.local' alone is left.
  const own = { HOME: home, TMPDIR: home, OLLAMA_HOST: `:${await freePort()}` };
  for (const [name, value] of Object.entries({ ...publisher.environment, ...own })) {
    vi.stubEnv(name, value);
  }
  // The script writes to the home folder only, for which nobody needs more rights.
  vi.spyOn(process, 'getuid').mockReturnValue(0);
});
afterEach(() => {
  // The runtime outlives the installation that started it, so its process id is taken from the
  // error file; this has to happen before the file is removed.
  const pid = /pid (\d+)/.exec(errorOutput())?.[1];
  if (pid) process.kill(Number(pid));
  rmSync(errorFile(), { force: true });
});

const errorFile = (): string => join(getAppPaths().logs, 'ollama-errors.txt');
const errorOutput = (): string =>
  existsSync(errorFile()) ? readFileSync(errorFile(), 'utf8') : '';

const linuxOnly = it.runIf(process.platform === 'linux');

linuxOnly('downloads, installs and starts the runtime, once for two who ask', async () => {
  // The second call joins the first, so only the callback of the first fills the list.
  await Promise.all([install(), install()]);
  expect(statuses()).toBe('checking downloading installing starting ready');
  expect((await checkHealth(getLocalDaemonBaseUrl())).reachable).toBe(true);
  expect(errorOutput()).toContain('Listening on');
  expect(readdirSync(tmpdir())).toEqual(['.local']);

  told = [];
  await install();
  expect(statuses()).toBe('checking ready');
});

linuxOnly.each([
  ['<html>Sign in to this network</html>', 'did not look like the official one and was not run'],
  ['#!/bin/sh\n# install ollama\necho "No room left" >&2\nexit 3\n#', 'code 3.\n\nNo room left'],
])('runs nothing unchecked, and says what failed: %s', async (script, failure) => {
  const official = publisher.files.get('ollama.com/install.sh') ?? '';
  // Padded to 1200 characters so that length is not what gets it refused; in the shell script the
  // padding falls into a comment.
  publisher.files.set('ollama.com/install.sh', script.padEnd(1200, '#'));
  await expect(install()).rejects.toThrow(failure);
  expect(told.at(-1)).toMatchObject({ status: 'error', message: expect.stringContaining(failure) });
  publisher.files.set('ollama.com/install.sh', official);
});

linuxOnly('ends an installation on request, with what it has started', async () => {
  const official = publisher.files.get('ollama.com/install.sh') ?? '';
  const waiting = '#!/bin/sh\n# install ollama\nsleep 60\n#'.padEnd(1200, '#');
  publisher.files.set('ollama.com/install.sh', waiting);
  const installing = install();
  // The cancel must come after the download, so that it meets the installing step and not the
  // transfer.
  await expect.poll(statuses).toContain('installing');
  expect(cancelRuntimeInstall()).toBe(true);
  await expect(installing).rejects.toThrow('Ollama installation cancelled.');
  expect(told.at(-1)?.status).toBe('cancelled');
  // Nothing is active any more once the promise has settled, hence false.
  expect(cancelRuntimeInstall()).toBe(false);
  publisher.files.set('ollama.com/install.sh', official);
});

/*
 * Tests the lock between real processes, since it has to pass on when its holder dies. A bundled
 * child program takes the lock and prints each launch it receives, while the test process plays
 * the later launches and reads that output.
 */
import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';

import { build } from 'esbuild';
import { afterEach, expect, it, onTestFinished } from 'vitest';

import { createSingleInstance } from './single-instance';

const userData = mkdtempSync(join(tmpdir(), 'orvane-test-'));
afterEach(() => rmSync(userData, { recursive: true, force: true }));

it('gives the lock to one launch, hands it the others, and takes it back once that has ended', async () => {
  const program = join(userData, 'holder.mjs');
  await build({
    stdin: {
      contents: `import { createSingleInstance } from './single-instance';
        const instance = createSingleInstance();
        instance.onSecondInstance((launch) => {
          if (launch.args.includes('too late')) launch.refuse();
          console.log(JSON.stringify(launch));
        });
        console.log(await instance.request(process.argv[2], { args: [], folder: '/' }));
        setInterval(() => {}, 1000);`,
      resolveDir: import.meta.dirname,
    },
    bundle: true,
    format: 'esm',
    platform: 'node',
    outfile: program,
  });
  const holder = spawn(process.execPath, [program, userData], {
    stdio: ['ignore', 'pipe', 'inherit'],
  });
  // Ends the holder even when an expectation fails, as its interval would keep it running.
  onTestFinished(() => void holder.kill('SIGKILL'));
  const nextLine = async () => String((await once(holder.stdout, 'data'))[0]).trim();
  expect(await nextLine()).toBe('true');

  const later = { args: ['--flag', 'a folder'], folder: userData };
  // Listening starts before the launch is sent, or the holder's line could arrive unheard.
  const received = nextLine();
  expect(await createSingleInstance().request(userData, later)).toBe(false);
  expect(JSON.parse(await received)).toEqual(later);

  // An instance that ends refuses, and the launch takes its place.
  const refused = nextLine();
  // The refusal closes the connection without an answer, so `request` keeps trying, about every
  // 100 ms, until the lock is free.
  const next = createSingleInstance().request(userData, { args: ['too late'], folder: userData });
  await refused;
  // SIGKILL lets no exit handler run, so the lock must come free through the system alone.
  holder.kill('SIGKILL');
  expect(await next).toBe(true);
});

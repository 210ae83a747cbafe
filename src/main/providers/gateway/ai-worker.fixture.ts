/*
 * Bundles the AI worker from its source into a folder and installs a fake desktop whose app folder
 * is that one, so that calls through the worker pool reach real worker code. Setup runs once
 * before the tests of a file, and the teardown disposes the pool's workers before it takes the
 * desktop away.
 */
import { writeFileSync } from 'node:fs';
import { join } from 'node:path';

import { build } from 'esbuild';
import { afterAll, beforeAll } from 'vitest';

import { installDesktop } from '../../../desktop/desktop';
import { createFakeDesktop } from '../../../desktop/fake-desktop';
import { workerPool } from '../../workers/worker-pool';

/** Lets the tests of a file make calls through the real AI worker, built into the given folder. */
export function useAiWorker(folder: string): void {
  beforeAll(async () => {
    await buildAiWorker(folder);
    const desktop = createFakeDesktop();
    desktop.app.folder = folder;
    installDesktop(desktop);
  });
  afterAll(() => {
    workerPool.disposeAll();
    installDesktop(undefined);
  });
}

async function buildAiWorker(folder: string): Promise<void> {
  await build({
    entryPoints: { ai: join(import.meta.dirname, '../../../workers/ai/entry.ts') },
    bundle: true,
    platform: 'node',
    format: 'esm',
    external: ['undici'],
    outdir: join(folder, 'dist/app/workers'),
  });
  // The bundle is written as ES modules, and Node reads a .js file that way only if the nearest
  // package.json says so.
  writeFileSync(join(folder, 'package.json'), '{ "type": "module" }');
}

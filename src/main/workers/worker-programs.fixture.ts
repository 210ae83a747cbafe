import { symlinkSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';

import { build } from 'esbuild';
import { afterAll, beforeAll } from 'vitest';

import { installDesktop } from '../../desktop/desktop';
import { createFakeDesktop, type FakeDesktop } from '../../desktop/fake-desktop';
import { workerPool } from './worker-pool';

/**
 * Lets the tests of a file call real worker programs, and gives the desktop that they run in.
 * `programs` names each one's source file, as seen from `src/workers`.
 */
export function useWorkerPrograms(
  folder: string,
  programs: Readonly<Record<string, string>>,
): FakeDesktop {
  const desktop = createFakeDesktop();
  desktop.app.folder = folder;
  beforeAll(async () => {
    installDesktop(desktop);
    await build({
      entryPoints: { ...programs },
      absWorkingDir: join(import.meta.dirname, '../../workers'),
      bundle: true,
      platform: 'node',
      format: 'esm',
      external: ['undici', '@photostructure/sqlite-vec', '@napi-rs/canvas', 'yauzl'],
      outdir: join(folder, 'dist/app/workers'),
    });
    writeFileSync(join(folder, 'package.json'), '{ "type": "module" }');
    // For the packages that a program loads when it needs them.
    symlinkSync(join(import.meta.dirname, '../../../node_modules'), join(folder, 'node_modules'));
  });
  afterAll(() => {
    workerPool.disposeAll();
    installDesktop(undefined);
  });
  return desktop;
}

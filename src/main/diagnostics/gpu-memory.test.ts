import { chmodSync, existsSync, rmSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';

import { afterEach, expect, test, vi } from 'vitest';

import { useTemporaryDataFolder } from '../core/data-folder.fixture';
import { GPU_DETECTORS } from './gpu-memory';

const folder = useTemporaryDataFolder();

afterEach(() => vi.unstubAllEnvs());

const displays = (...cards: readonly object[]) => JSON.stringify({ SPDisplaysDataType: cards });

test.each([
  ['win32', '8589934592\r\n', 8],
  ['win32', '268435456', 0],
  ['win32', '0', null],
  ['win32', '', null],
  ['darwin', displays({ spdisplays_vram: '1536 MB' }, { spdisplays_vram: '4 gb' }), 4],
  ['darwin', displays({ spdisplays_vram_shared: '8 GB' }, {}), 8],
  ['darwin', displays(), null],
  ['darwin', '{}', null],
  ['linux', '\n8192\n24576\n', 8],
  ['linux', '[N/A]', null],
] as const)('%s: %j means %j GB', (platform, output, gigabytes) => {
  expect(GPU_DETECTORS[platform]?.read(output)).toBe(gigabytes);
});

test.runIf(process.platform === 'linux')('the tool runs once, whatever it says', async () => {
  vi.stubEnv('PATH', `${folder}:${process.env['PATH']}`);
  const tool = join(folder, 'nvidia-smi');
  const ran = join(folder, 'ran');
  for (const [script, gigabytes] of [
    ['echo 16384', 16],
    ['exit 9', null],
  ] as const) {
    vi.resetModules();
    const { detectGpuVramGb } = await import('./gpu-memory');
    writeFileSync(tool, `#!/bin/sh\ntouch '${ran}'\n${script}\n`);
    chmodSync(tool, 0o755);
    expect(await detectGpuVramGb()).toBe(gigabytes);
    rmSync(ran);
    expect(await detectGpuVramGb()).toBe(gigabytes);
    expect(existsSync(ran)).toBe(false);
  }
});

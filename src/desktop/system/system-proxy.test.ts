/*
 * Checks how a proxy answer is read, and whether proxy settings are noticed on Linux. In the
 * answers, the first DIRECT ends the search, while SOCKS5 entries and those without an address are
 * passed over.
 */
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';

import { expect, it, vi } from 'vitest';

import { systemMayHaveProxy } from './proxy-settings';
import { proxyFromAnswer } from './system-proxy';

it.each([
  ['PROXY proxy.test:8080;DIRECT', 'http://proxy.test:8080'],
  ['DIRECT', undefined],
  ['direct; PROXY proxy.test:8080', undefined],
  ['SOCKS5 socks.test:1080; HTTPS secure.test:443', 'https://secure.test:443'],
  ['PROXY', undefined],
  ['', undefined],
])('reads "%s" as %s', (answer, proxy) => {
  expect(proxyFromAnswer(answer)).toBe(proxy);
});

it.runIf(process.platform === 'linux')('sees whether a desktop has proxy settings', async () => {
  const config = mkdtempSync(join(tmpdir(), 'orvane-proxy-'));
  vi.stubEnv('XDG_CONFIG_HOME', config);
  // With no programs in this folder, `gsettings` cannot start and counts as empty, so `kioslaverc`
  // alone decides.
  vi.stubEnv('PATH', config);
  expect(await systemMayHaveProxy()).toBe(false);
  writeFileSync(join(config, 'kioslaverc'), '[Proxy Settings]\nProxyType=2\n');
  expect(await systemMayHaveProxy()).toBe(true);
  vi.unstubAllEnvs();
  rmSync(config, { recursive: true });
});

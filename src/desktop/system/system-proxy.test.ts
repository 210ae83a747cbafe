import { expect, it } from 'vitest';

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

/*
 * Checks that addresses of internal schemes become http origins and come back unchanged, while
 * other addresses and hosts are not touched.
 */
import { expect, it } from 'vitest';

import { pageAddress, schemeAddress } from '#shared/page-address';

it.each([
  ['orvane-canvas://preview/1f?v=2', 'preview.orvane-canvas.orvane.localhost', '/1f?v=2'],
  [
    'orvane-workspace-file://files/TK1/a%2Fb/%C3%A4%20b.png',
    'files.orvane-workspace-file.orvane.localhost',
    '/TK1/a%2Fb/%C3%A4%20b.png',
  ],
  ['orvane-workspace-file:///TK1/x', 'orvane-workspace-file.orvane.localhost', '/TK1/x'],
])('serves %s at an origin of its scheme, and finds back', (address, host, path) => {
  expect(pageAddress(address)).toBe(`http://${host}${path}`);
  // The way back is exact because these paths begin with a slash; pageAddress adds one where it is
  // missing.
  expect(schemeAddress(host, path)).toBe(address);
});

it.each(['https://example.com/a', 'data:image/png;base64,AA', 'blob:http://x/1', '/tasks'])(
  'leaves %s alone',
  (address) => expect(pageAddress(address)).toBe(address),
);

// The last host fails since the pattern must end at the application's domain.
it.each(['app.orvane.localhost', 'orvane-canvas.localhost', 'orvane-canvas.orvane.localhost.evil'])(
  'sees no internal scheme at %s',
  (host) => expect(schemeAddress(host, '/')).toBeUndefined(),
);

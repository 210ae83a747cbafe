/*
 * Checks how a written reference resolves to an installed connector, and how a tool's reply yields
 * its data or an error.
 */
import { expect, it } from 'vitest';

import { apiToolResultData } from './api-tool-response';
import { resolveInstalledConnectorId } from './connector-reference';

/**
 * The first two names are equal once trimmed and lowercased, which makes "sheets" ambiguous.
 */
const installed = [
  { id: '1', name: 'Sheets' },
  { id: '2', name: 'sheets ' },
  { id: '3', name: 'Mail' },
];

// An ambiguous or unknown name comes back trimmed, with its case kept.
it.each([
  [' ', null],
  ['3', '3'],
  [' MAIL', '3'],
  ['SHEETS ', 'SHEETS'],
  ['Chat', 'Chat'],
])('finds the connector that "%s" means', (reference, id) => {
  expect(resolveInstalledConnectorId(reference, installed)).toBe(id);
});

it('reads the data of a reply, or why there is none', () => {
  const body = { error: 'forbidden', message: 'Token expired' };
  expect(apiToolResultData({ ok: true, status: 200, body }, 'list')).toBe(body);
  // Without `ok` and `status` the value is no API response, so it passes through whole.
  expect(apiToolResultData(body, 'list')).toBe(body);
  // `message` is looked up before `error`, so its text is the one quoted.
  expect(() => apiToolResultData({ ok: false, status: 403, body }, 'list')).toThrow(
    '"list" returned HTTP 403 — Token expired',
  );
});

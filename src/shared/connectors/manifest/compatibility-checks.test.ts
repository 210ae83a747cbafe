/*
 * Runs whole manifests through the schema and then through the compatibility checks, at a fixed
 * time. Each row of the table changes a minimal manifest, picks one check by its id and compares
 * its status and a part of its message. A check that fails must also make the overall status fail.
 */
import { expect, test } from 'vitest';

import { connectorCompatibilityChecks, overallStatus } from './compatibility-checks';
import { connectorManifestSchema } from './connector-manifest';
import { listing, minimalManifest } from './manifest.fixture';

/**
 * Passed in place of the current time, so the support window gives the same result on any day.
 */
const NOW = Date.parse('2026-06-01T00:00:00Z');

/**
 * Replaces whole top-level fields, without merging inside them. The result is parsed, so a change
 * that the schema refuses throws before anything is checked.
 */
const checksOf = (changes: object) =>
  connectorCompatibilityChecks(
    connectorManifestSchema.parse({ ...minimalManifest, ...changes }),
    NOW,
  );

test('has nothing to say against a plain connector', () => {
  const checks = checksOf({});
  // The order of the checks is compared too, not just which ones there are.
  expect(checks.map(({ id }) => id).join(' ')).toBe(
    'schema transport least-privilege-methods least-privilege-hosts remote-writes operations ' +
      'tool-metadata runtime-compatibility auth lifecycle advisories',
  );
  expect(overallStatus(checks)).toBe('pass');
  expect(checks.some((check) => 'remediation' in check)).toBe(false);
});

/**
 * Only POST is used by the operation, so GET and PUT are left over. The capital in the second host
 * shows that messages keep the spelling of the manifest.
 */
const posting = (bodyTemplate: string) => ({
  permissions: { hosts: ['api.example.com', 'Other.example'], methods: ['GET', 'POST', 'PUT'] },
  operations: [{ ...listing, id: 'add', name: 'Add', method: 'POST', bodyTemplate }],
});
const advisory = (severity: string, affected: string) => ({
  id: `A-${severity}`,
  severity,
  affectedVersions: [affected],
  fixedVersion: '1.3.0',
  summary: 'It leaks.',
});
/**
 * Counted from the fixed time, so zero days is the very moment of the check. That is not yet over
 * and gives a warning. The limit of 90 days lies between the rows with 89 and 91.
 */
const inDays = (days: number) => ({
  lifecycle: { supportUntil: new Date(NOW + days * 24 * 60 * 60 * 1000).toISOString() },
});

// The columns are the changes, the id of the check, its status and a part of its message.
test.each<[object, string, string, string]>([
  [posting(''), 'least-privilege-methods', 'warning', 'expand permission scope: GET, PUT.'],
  [posting(''), 'least-privilege-hosts', 'warning', 'operation catalog: Other.example.'],
  [posting(''), 'remote-writes', 'warning', '1 operation(s) can create'],
  [posting('{"a": {{ input.a }}, "b": "{{input.b}}"}'), 'body-json:add', 'pass', 'remains valid'],
  [posting('a={{ input.a }}'), 'body-json:add', 'fail', 'is not valid JSON'],
  [
    {
      operations: Array.from({ length: 7 }, (_, index) => ({
        ...listing,
        id: `o${index}`,
        description: ' ',
      })),
    },
    'tool-metadata',
    'warning',
    '7 of 7 operation(s) have no description: o0, o1, o2, o3, o4.',
  ],
  [{ lifecycle: { status: 'revoked' } }, 'lifecycle', 'fail', 'marked this connector version'],
  [{ lifecycle: { status: 'deprecated', message: 'Use B.' } }, 'lifecycle', 'warning', 'Use B.'],
  [{ lifecycle: { status: 'deprecated', message: '' } }, 'lifecycle', 'warning', 'as deprecated.'],
  [{ lifecycle: { message: 'Fine.' } }, 'lifecycle', 'pass', 'The connector lifecycle is active.'],
  [inDays(-1), 'support-window', 'fail', 'support ended 2026-05-31'],
  [inDays(0), 'support-window', 'warning', 'continues until'],
  [inDays(89), 'support-window', 'warning', 'continues until'],
  [inDays(91), 'support-window', 'pass', 'continues until'],
  [{ advisories: [advisory('high', '1.1.0')] }, 'advisories', 'pass', 'No declared advisory'],
  [
    { advisories: [advisory('moderate', '*')] },
    'advisory:A-moderate',
    'warning',
    'It leaks. Fixed in 1.3.0.',
  ],
  [{ advisories: [advisory('high', '1.2.0')] }, 'advisory:A-high', 'fail', 'It leaks.'],
])('%j: %s', (changes, id, status, message) => {
  const checks = checksOf(changes);
  // A check that is absent gives undefined here and fails the test.
  expect(checks.find((check) => check.id === id)).toMatchObject({
    status,
    message: expect.stringContaining(message),
  });
  if (status === 'fail') expect(overallStatus(checks)).toBe('fail');
});

test('names the hosts of a sign-in once', () => {
  const signIn = 'https://id.example/';
  const oauth2 = { authorizationUrl: signIn, tokenUrl: signIn, clientId: 'c' };
  // Both addresses have the same host. The full stop right after it in the expected text shows
  // that it is not listed twice.
  const check = checksOf({ auth: { type: 'oauth2', oauth2 } }).find(({ id }) => id === 'oauth2');
  expect(check?.message).toContain('PKCE against id.example. The client secret');
});

import { expect, test } from 'vitest';

import { sanitizeSnapshotObject } from './sensitive-fields';
import { redactSensitiveData } from './sensitive-text';

const token = 'a1B2'.repeat(9);
const jwt = `eyJhbGciOiJIUzI1NiJ9.eyJzdWIiOiIxIn0.${token}`;
const keyBlock = (kind: string) =>
  `-----BEGIN ${kind}-----\nComment: a (b)\n\n${token}\n${token}\n-----END ${kind}-----`;

test.each([
  ['keys of AI services', `use sk-proj-${token}_x now`, 'use [REDACTED_API_KEY] now'],
  ['payment keys', `sk_live_${token} rk_test_${token}`, '[REDACTED_API_KEY] [REDACTED_API_KEY]'],
  ['code hosting tokens', `"ghp_${token}" ghs_${token}`, '"[REDACTED_API_KEY]" [REDACTED_API_KEY]'],
  ['fine-grained tokens', `github_pat_11AB_${token}`, '[REDACTED_API_KEY]'],
  ['chat tokens', `xoxb-123-${token} xapp-1-${token}`, '[REDACTED_API_KEY] [REDACTED_API_KEY]'],
  ['cloud keys', `key: AIzaSy${token.slice(0, 33)}.`, 'key: [REDACTED_API_KEY].'],
  [
    'bearer tokens',
    'authorization: bearer\n a.b~c+/==;',
    'authorization: Bearer [REDACTED_TOKEN];',
  ],
  ['JSON Web Tokens', `id-${jwt}, eyJ.a.b`, 'id-[REDACTED_JWT], eyJ.a.b'],
  ['private keys', `a ${keyBlock('RSA PRIVATE KEY')} b`, 'a [REDACTED_PRIVATE_KEY] b'],
  ['key rings', keyBlock('PGP PRIVATE KEY BLOCK'), '[REDACTED_PRIVATE_KEY]'],
  ['keys cut off', `a ${keyBlock('PRIVATE KEY').slice(0, 100)}…`, 'a [REDACTED_PRIVATE_KEY]…'],
  [
    'keys cut off that stand on one line',
    keyBlock('PRIVATE KEY').replaceAll('\n', '').slice(0, 100),
    '[REDACTED_PRIVATE_KEY]',
  ],
  [
    'the mention of a key, and not what follows',
    'Look for "-----BEGIN PRIVATE KEY-----" in all files.',
    'Look for "[REDACTED_PRIVATE_KEY]" in all files.',
  ],
  [
    'passwords in addresses',
    'git clone https://ada:p@ss@host.test/a@b',
    'git clone https://ada:[REDACTED_AUTH]@host.test/a@b',
  ],
  [
    'query values',
    'https://x.test/?TOKEN=abc&page=2&tokens=3&api_key=d#top',
    'https://x.test/?TOKEN=[REDACTED]&page=2&tokens=3&api_key=[REDACTED]#top',
  ],
])('masks %s', (_, text, masked) => {
  expect(redactSensitiveData(text)).toBe(masked);
});

test.each([
  'sk-short, pk_customer_identifier, ghp_short',
  'http://127.0.0.1:4873/@scope/package http://localhost:80?mail=ada@b.test',
  '{"url":"http://a.test","mail":"ada@b.test"}',
  keyBlock('CERTIFICATE'),
])('leaves %s as it is', (text) => {
  expect(redactSensitiveData(text)).toBe(text);
});

test('masks named secrets, a longer one before one that begins it', () => {
  const secrets = { pin: '12', db: 'abc', 'db-admin': 'abcdef', port: 5432 };
  expect(redactSensitiveData('12 xabcx abcdef 5432', secrets)).toBe(
    '12 x[REDACTED_DB]x [REDACTED_DB-ADMIN] 5432',
  );
});

test('a hostile text takes no longer than any other', () => {
  const pieces = [
    'eyJ',
    'eyJ-',
    'http://a:b',
    '-----BEGIN PRIVATE KEY-----',
    'sk-',
    'Bearer  ',
    'a.',
  ];
  const started = performance.now();
  for (const piece of pieces) redactSensitiveData(piece.repeat(1_000_000 / piece.length));
  expect(performance.now() - started).toBeLessThan(3000);
});

test('the contents of a large file are one long word', () => {
  const contents = 'aB3_'.repeat(2_500_000);
  expect(redactSensitiveData(contents) === contents).toBe(true);
});

test('masks sensitive fields whatever they hold, and credentials in all texts', () => {
  const record = {
    id: 7,
    client_secret: { value: 'x' },
    'API-Key': null,
    token: 'kept',
    notes: ['Bearer abc', true, undefined],
  };
  expect(sanitizeSnapshotObject(record)).toEqual({
    id: 7,
    client_secret: '[REDACTED]',
    'API-Key': '[REDACTED]',
    token: 'kept',
    notes: ['Bearer [REDACTED_TOKEN]', true, undefined],
  });
});

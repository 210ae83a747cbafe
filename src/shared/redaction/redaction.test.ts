import { expect, test } from 'vitest';

import { markTypedKeys, withKeys } from './marked-keys';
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
  ['keys to pages', 'FB_PAGE_TOKEN=EAABsbCS1i', 'FB_PAGE_TOKEN=[REDACTED]'],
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

const key = 'a1B2c3D4e5'.repeat(12);
const hex = '0a1b2c3d4e5f6789'.repeat(4);

test.each([
  // Keys in the forms of their services
  [`sk-${hex.slice(32)}`, `sk-ant-api03-${key}-AA`, `gsk_${key.slice(68)}`, `hf_${key.slice(86)}`],
  [
    `glpat-${key.slice(100)}`,
    `npm_${key.slice(84)}`,
    `AKIA${'ABCDEFGH'.repeat(2)}`,
    `dop_v1_${hex}`,
  ],
  [`whsec_${key.slice(88)}`, `SG.${key.slice(98)}.${key.slice(77)}`, `key-${hex.slice(32)}`],
  // Addresses
  ['postgres://ada:hunter2@db.test:5432/app', 'redis://:hunter2@cache:6379/0'],
  [`https://api.telegram.org/bot123456:${key.slice(96)}/sendMessage`],
  [`https://hooks.slack.com/services/T0/B0/${key.slice(96)}`, `https://a.test/b?sv=1&sig=${key}`],
  // Headers and commands
  ['Authorization: Basic YWRhOmh1bnRlcjI=', `x-api-key: ${key}`, `Cookie: session=${key}; a=b`],
  ['curl -sS -u ada:hunter2 https://a.test', 'login --password hunter2', 'run --token=hunter2'],
  // Files
  ['DB_PASSWORD=hunter2', `export SECRET_KEY='hunter2 and more'`, 'api_key = "hunter2"'],
  [`aws_secret_access_key = ${key.slice(80)}`, 'password: hunter2', 'User=sa;Password=hunter2;'],
  ['{"password":"hunter2"}', '"{\\"clientSecret\\":\\"hunter2\\"}"', '{"password":"a\\"hunter2"}'],
])('masks %s and its like', (...texts) => {
  for (const text of texts) {
    expect(redactSensitiveData(text)).toMatch(/\[REDACTED/);
    expect(redactSensitiveData(text)).not.toMatch(/hunter2|e5a1B2c3|6789|ABCDEF|YWRh/);
  }
});

test.each([
  // Words that begin like a key
  ['sk-short, pk_customer_identifier, ghp_short', 'sk-learn-pipeline-2024-version-final'],
  [
    'npm_config_cache',
    'hf_hub_download(repo_id)',
    'SG.Options.First',
    'eyJ',
    'a-task-skeleton-1234',
  ],
  ['disk-usage-report-2024-01-02-abcdef0123456789', hex, 'key=value', 'PWD=/home/ada'],
  // Sentences about secrets
  [
    'The bearer of this letter',
    'a bearer token-based login',
    'Password: required',
    'token 1 of 40960',
  ],
  [
    'basic authorization',
    'Cookie: a small cake',
    '--password is asked for',
    'token expired in 2024',
  ],
  // Settings and programs
  ['"password": null', 'PASSWORD_MIN_LENGTH=8', 'MAX_TOKENS=4096', '{"token":"the"}', 'PASSWORD='],
  ['const token = readToken2(input);', 'password = request.form["p1"]', 'API_KEY=${KEY_1}'],
  ['"nextPageToken": "CAUQAA1234567890"', 'API_KEY=<your key>', 'password: ********'],
  // Addresses without a password
  [
    'http://127.0.0.1:4873/@scope/package http://localhost:80?mail=ada@b.test',
    'git@a.test:b/c.git',
  ],
  ['{"url":"http://a.test","mail":"ada@b.test"}', 'docker run -u 1000:1000 node'],
  [keyBlock('CERTIFICATE')],
])('leaves %s and its like as they are', (...texts) => {
  for (const text of texts) expect(redactSensitiveData(text)).toBe(text);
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
    'password=',
    '"password":"',
    'token: ',
    '--',
    'curl -u ',
    'Authorization: Bearer ',
  ];
  const before = process.threadCpuUsage();
  for (const piece of pieces) redactSensitiveData(piece.repeat(1_000_000 / piece.length));
  expect(process.threadCpuUsage(before).user).toBeLessThan(3_000_000);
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
    notes: ['Bearer abc1', true, undefined],
  };
  expect(sanitizeSnapshotObject(record)).toEqual({
    id: 7,
    client_secret: '[REDACTED]',
    'API-Key': '[REDACTED]',
    token: 'kept',
    notes: ['Bearer [REDACTED_TOKEN]', true, undefined],
  });
});

test.each([
  [
    `Authorization: bearer ${token}\nX: Bearer  b${token} end`,
    'bearer [typed key 1]\nX: Bearer  [',
  ],
  [`https://me:${token}@x.test?token=${jwt}&b=1`, 'https://me:[typed key 1]@x.test?token=['],
  [`Cookie: a=${token}; {{ x }}; b=1`, 'Cookie: [typed key 1]{{ x }}['],
  [`Cookie: a={{ secrets.A }}`, 'Cookie: a={{ secrets.A }}'],
])('a model gets marks for the keys of %j, and all of it comes back', (text, seen) => {
  const keys = markTypedKeys({ body: text });
  const answer = JSON.stringify(keys.marked);
  expect(answer).not.toContain(token);
  expect(answer).toContain(JSON.stringify(seen).slice(1, -1));
  expect(JSON.parse(withKeys(answer, keys))).toEqual({ body: text });
});

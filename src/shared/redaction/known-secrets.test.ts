import { expect, test } from 'vitest';

import { redactWith, SENSITIVE_NAME } from './known-secrets';
import { passwordsIn } from './logins';

const secret = 'p@ss w/örd&"9';
const hide = redactWith([secret, 'hunter2', 'abcd']);
const basic = (login: string) => Buffer.from(login).toString('base64');

test.each<[form: string, text: string]>([
  ['as it is', secret],
  ['in an address', encodeURIComponent(secret)],
  ['in a form', String(new URLSearchParams({ a: secret })).slice(2)],
  ['in a login of an address', new URL(`https://u:${encodeURIComponent(secret)}@a.test`).password],
  ['in lower-case escapes', encodeURIComponent(secret).toLowerCase()],
  ['in JSON', JSON.stringify(secret)],
  ['in JSON inside JSON', JSON.stringify(JSON.stringify(secret))],
  ['in markup', 'p@ss w/örd&amp;&quot;9'],
  ...['', 'u:', 'us:', 'user:'].map((user): [string, string] => [
    'in Base64',
    basic(`${user}${secret}!!`),
  ]),
])('a secret is hidden %s', (_form, text) => {
  const hidden = hide(`before ${text} after`);
  expect(hidden).toMatch(/^before .{0,9}\[redacted\].{0,9} after$/);
});

test('a short password is found in a login, and words stay', () => {
  expect(hide(`authorization: Basic ${basic('ada:abcd')}`)).toBe('authorization: Basic [redacted]');
  const text = `Basic training: ${basic('ada:other')} hunter and abc`;
  expect(hide(text)).toBe(text);
});

test('passwords are found in all addresses of a text', () => {
  const text =
    '{"a":"https://ada:p%40ss@a.test/b.git","b":"https://{{u}}:{{p}}@b.test","c":"http://c:80/@"}';
  expect(passwordsIn(text)).toEqual(['p@ss']);
});

test.each([
  ['secretary', false],
  ['passengers', false],
  ['keyboard', false],
  ['tokensUsed', false],
  ['total_tokens', false],
  ['nextPageToken', false],
  ['page_token', false],
  ['newStartPageToken', false],
  ['cacheReadTokens', false],
  ['adminTokens', true],
  ['fb_page_token', true],
  ['accessTokens', true],
  ['slack_tokens', true],
  ['next-auth.session-token', true],
  ['clientSecret', true],
  ['secretaryPassword', true],
])('the name %s is one of a secret: %s', (name, isSecret) => {
  expect(SENSITIVE_NAME.test(name)).toBe(isSecret);
});

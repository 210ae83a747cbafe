import { expect, it } from 'vitest';

import { redactForModel } from './redact-for-model';

const contacts = { maskContactDetails: true };
const cardInGroups = '4111 1111 1111 1111';

it.each([
  [{ api_key: 'a', 'X-Api-Key': 'b' }, { api_key: '[redacted]', 'X-Api-Key': 'b' }, { key: 1 }],
  [{ 'Access.Token': 42 }, { 'Access.Token': '[redacted]' }, { key: 1 }],
  [
    { auth: { user: 'a', level: 1, admin: true, group: null } },
    { auth: { user: '[redacted]', level: '[redacted]', admin: '[redacted]', group: null } },
    { key: 3 },
  ],
  [
    JSON.parse('{"__proto__": {"pin": 1}}'),
    JSON.parse('{"__proto__": {"pin": "[redacted]"}}'),
    { key: 1 },
  ],
  [{ email: 'ada@example.org' }, { email: 'ada@example.org' }, {}],
  [[null, {}, [], 4111111111111111], [null, {}, [], 4111111111111111], {}],
])('hides the secrets in %j', (value, masked, redactions) => {
  expect(redactForModel(value)).toEqual({ value: masked, redactions });
});

it.each([
  [`Paid with ${cardInGroups}.`, 'card'],
  [`Order 1234567890123456, card ${cardInGroups}`, 'card'],
  [`2 ${cardInGroups}`, 'card'],
  ['4111 1111 1111 1112', undefined],
  ['Barcode 4006381333931, sent at 1767225600007', undefined],
  ['1'.repeat(25), undefined],
  ['GB33BUKB20201555555555', 'iban'],
  ['gb33bukb20201555555555', undefined],
  ['His number is 078-05-1120.', 'ssn'],
  ['-----BEGIN RSA PRIVATE KEY-----\nabc', 'private-key'],
  ['Call +1 (555) 010-9999', undefined],
])('looks into the text %j', (text, rule) => {
  expect(redactForModel(text).redactions).toEqual(rule ? { [rule]: 1 } : {});
});

it.each([
  ['Write to ada.l@mail.example.org, please', 'email'],
  ['a@b@example.org', 'email'],
  ['ada@localhost, @example.org, 5 @ 3.50', undefined],
  ['Call +1 (555) 010-9999', 'phone'],
  ['Due 2026-01-31, paid 31.01.2026 09:15, made 2026-01-31T09:15:00.000Z', undefined],
  ['123456789', undefined],
  ['1234567890', 'phone'],
])('looks for contact details in %j', (text, rule) => {
  expect(redactForModel(text, contacts).redactions).toEqual(rule ? { [rule]: 1 } : {});
});

it('hides what lies too deep to be looked at', () => {
  const nested = (depth: number): unknown => (depth > 0 ? [nested(depth - 1)] : 'text');
  expect(JSON.stringify(redactForModel(nested(12)))).toContain('"text"');
  expect(JSON.stringify(redactForModel(nested(13)))).toContain('[redacted]');
});

it.each(['a'.repeat(1e6), `${'a@'.repeat(5e5)}`, `a@${'.a'.repeat(5e5)}`, '1 '.repeat(5e5)])(
  'gets to the end of a text that is made to be slow',
  (text) => {
    expect(redactForModel(text, contacts).value).toBeDefined();
  },
);

import { expect, test } from 'vitest';

import { diagnosticSanitizer } from './diagnostic-text';

const { sanitizeText, sanitizeValue } = diagnosticSanitizer([
  ['C:\\Users\\Ada\\Orvane', '<userData>'],
  ['C:\\Users\\Ada', '<home>'],
  ['/', '<root>'],
]);

const key = 'a1B2c3D4'.repeat(5);

test.each([
  ['c:\\users\\ada\\orvane\\logs', '<userData>\\logs'],
  ['at C:/Users/ADA/orvane/x and C:/Users/Ada/y', 'at <userData>/x and <home>/y'],
  ['Bearer abcdef== and bearer a.b-c', 'Bearer [REDACTED] and Bearer [REDACTED]'],
  [`ghp_${key} and pk-abcdefghijkl`, '[REDACTED_KEY] and [REDACTED_KEY]'],
  ['https://api.test/?a=1&token=abc&b=2', 'https://api.test/?a=1&token=[REDACTED]&b=2'],
  ['to ada.l+x@mail.example.org.', 'to [REDACTED_EMAIL].'],
  [`-----BEGIN PRIVATE KEY-----\n${key}\n-----END PRIVATE KEY-----`, '[REDACTED_PRIVATE_KEY]'],
])('%s becomes %s', (text, sanitized) => {
  expect(sanitizeText(text)).toBe(sanitized);
});

test('long texts, lists and records are cut, and deep ones end', () => {
  expect(sanitizeText('word '.repeat(1000))).toHaveLength(4000);
  expect(sanitizeValue(Array.from({ length: 80 }, (_, at) => at))).toHaveLength(50);
  const wide = Object.fromEntries(Array.from({ length: 120 }, (_, at) => [`m${at}`, at]));
  expect(Object.keys(Object(sanitizeValue(wide)))).toHaveLength(100);
  const deep = { 1: { 2: { 3: { 4: { 5: { 6: { 7: { 8: 'deep' } } } } } } } };
  expect(JSON.stringify(sanitizeValue(deep, 'meta'))).toMatch(/"6":\{"7":"\[TRUNCATED\]"/);
});

test('what a sensitive name holds is left out whole', () => {
  const record = { 'x-api-key': { a: 1 }, Cookie: 'a', refresh_token: 7, bypass: true, tries: 2 };
  expect(sanitizeValue([record])).toEqual([
    {
      'x-api-key': '[REDACTED]',
      Cookie: '[REDACTED]',
      refresh_token: '[REDACTED]',
      bypass: '[REDACTED]',
      tries: 2,
    },
  ]);
});

import { redactWith } from '#shared/redaction/known-secrets';

import { expect, test } from 'vitest';

import { createExecutionStateSnapshot } from './state-snapshot';

const take = (value: unknown, secrets = {}) =>
  createExecutionStateSnapshot(value, redactWith(Object.values(secrets)));

const nested = (depth: number): unknown => (depth === 0 ? 'deep' : { in: nested(depth - 1) });
const shared = { a: 1 };

test.each<[what: string, value: unknown, copy: unknown, cut: string[]]>([
  ['texts', 'x'.repeat(5000), `${'x'.repeat(4000)}… [truncated 1000 chars]`, ['$.v']],
  ['lists', Array(150).fill(1), [...Array(100).fill(1), '[50 more items omitted]'], ['$.v']],
  ['bytes', new Uint8Array(1024), '[binary omitted: 1024 bytes]', ['$.v']],
  ['times', new Date(0), '1970-01-01T00:00:00.000Z', []],
  ['times that are none', new Date(NaN), null, []],
  ['odd values', [1n, () => {}, Symbol('x')], ['1', '[function]', '[symbol]'], []],
  ['values met before', [shared, shared], [{ a: 1 }, '[circular reference]'], ['$.v[1]']],
  [
    'names that reach elsewhere',
    { constructor: 1, a: 2 },
    { a: 2, __orvaneOmittedKeys: 1 },
    ['$.v.constructor', '$.v'],
  ],
  [
    'secrets',
    { apiKey: 'x', note: 'It is hunter2!' },
    { apiKey: '[redacted]', note: 'It is [redacted]!' },
    [],
  ],
])('a snapshot holds %s in a small and safe form', (_, value, copy, cut) => {
  const { state, truncatedPaths } = take({ v: value }, { pass: 'hunter2', pin: '123' });
  expect(state).toEqual({ v: copy });
  expect(truncatedPaths).toEqual(cut);
});

test('a text survives at a depth at which a record does not', () => {
  expect(JSON.stringify(take(nested(8)).state)).toContain('deep');
  expect(JSON.stringify(take(nested(9)).state)).toContain('[maximum depth reached]');
});

test('a snapshot stays small, whatever the data holds', () => {
  const texts = Object.fromEntries(
    Array.from({ length: 150 }, (_, i) => [`k${i}`, 'x'.repeat(3000)]),
  );
  const cut = take(texts);
  expect(Object.keys(cut.state)).toHaveLength(33);
  expect(cut.state.__orvaneOmittedKeys).toBe(150 - 32);

  const numbers = Array.from({ length: 100 }, () =>
    Array.from({ length: 100 }, () => Array(100).fill(1)),
  );
  expect(JSON.stringify(take({ numbers })).length).toBeLessThan(100_000);
});

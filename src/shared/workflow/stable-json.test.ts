/*
 * Expects keys in text order, "10" before "9", although JavaScript itself lists integer keys by
 * number.
 */
import { expect, test } from 'vitest';

import { stableJson } from './stable-json';

test('writes the same text whatever the order of the keys', () => {
  expect(stableJson({ b: 1, a: [true, null, 'x', undefined], c: undefined })).toBe(
    '{"a":[true,null,"x",null],"b":1}',
  );
  expect(stableJson({ 9: 'é', 10: new Date(0) })).toBe('{"10":"1970-01-01T00:00:00.000Z","9":"é"}');
});

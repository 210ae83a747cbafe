/*
 * Checks the plural endings: y becomes ies after a consonant but not in "key", and s and ch take
 * es.
 */
import { expect, it } from 'vitest';

import { counted } from './counted';

it('counts things', () => {
  const nouns = ['file', 'security advisory', 'key', 'status', 'branch'];
  expect(nouns.map((noun) => counted(2, noun))).toEqual([
    '2 files',
    '2 security advisories',
    '2 keys',
    '2 statuses',
    '2 branches',
  ]);
  expect([counted(1, 'entry'), counted(0, 'entry'), counted(1200, 'entry')]).toEqual([
    '1 entry',
    '0 entries',
    '1,200 entries',
  ]);
});

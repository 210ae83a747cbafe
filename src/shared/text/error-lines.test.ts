/*
 * Checks which lines errorLines keeps: the same message with and without its tag counts once, and
 * "unsymbolic" holds "symbol" only inside a word.
 */
import { expect, test } from 'vitest';

import { errorLines } from './error-lines';

test('keeps what tells the cause, once and without the advice of build tools', () => {
  expect(
    errorLines([
      '[INFO] Compiling',
      '[ERROR] Failed to execute goal compile',
      'Failed to execute goal compile',
      '[ERROR] -> [Help 1]',
      '[ERROR] Re-run Maven using the -X switch to show errors',
      '[ERROR]',
      '    at main (app.js:1)',
      'unsymbolic',
    ]),
  ).toEqual(['[ERROR] Failed to execute goal compile', '    at main (app.js:1)']);
  // All 40 lines differ, so only the limit of 30 can stop them.
  expect(errorLines(Array.from({ length: 40 }, (_, index) => `error ${index}`))).toHaveLength(30);
});

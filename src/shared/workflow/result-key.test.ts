/*
 * Checks that cleanResultKey gives a usable key or an empty text for whatever was configured.
 */
import { expect, test } from 'vitest';

import { cleanResultKey } from '#shared/workflow/result-key';

// Only one leading prefix goes: 'results.results.x' keeps 'results.x'.
test.each([
  [' results.order total ', 'ordertotal'],
  ['9lives', 'lives'],
  ['-_x', '_x'],
  ['Results.total', 'Results.total'],
  ['results.results.x', 'results.x'],
  ['a.Constructor', ''],
  ['__proto__', ''],
  ['123', ''],
  [null, ''],
  [42, ''],
  [{ toString: 'not a function' }, 'objectObject'],
  ['k'.repeat(100), 'k'.repeat(80)],
])('%j becomes %j', (value, key) => expect(cleanResultKey(value)).toBe(key));

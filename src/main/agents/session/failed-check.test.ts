/*
 * Pins down when a failed command counts against the work: not for mere looking around or a
 * missing program, unless what is missing was called by the command itself.
 */
import { expect, it } from 'vitest';

import { isFailedCheck } from './failed-check';

it.each([
  ['grep -rE "test|check" src | head', '', false],
  ['cd app && git log', '', false],
  ['pytest', 'sh: 1: pytest: not found', false],
  ['npm test', 'sh: 1: vitest: not found', true],
  ['pytest -v', '1 failed', true],
  ['ls && npm test', '1 failed', true],
  ['cat input.txt | node parse.js', 'TypeError', true],
])('%s, which ended with "%s", has shown a fault: %s', (command, output, isFault) => {
  expect(isFailedCheck(command, output)).toBe(isFault);
});

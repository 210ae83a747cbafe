/*
 * Checks that endWithFailures brings forward a failure from far above the end of the output, and
 * drops the lines of passed tests.
 */
import { expect, it } from 'vitest';

import { endWithFailures } from '#shared/text/failed-tests';

it('shows the one failure among many tests, and the end', () => {
  const passed = (from: number) =>
    Array.from({ length: 500 }, (_, index) => `ok ${from + index} works`).join('\n');
  const failure =
    'not ok 501 adds up\n  ---\n    expected: 3\n    actual:   2\n    at: sum.test.js:4:1';
  // About 6,500 characters follow the failure, so the last 4,000 cannot contain it.
  const output = `${passed(1)}\n${failure}\n${passed(502)}\n# fail  1`;
  const shown = endWithFailures(output, 4000);
  expect(shown.startsWith(`${failure}\n…\n`)).toBe(true);
  expect(shown.endsWith('# fail  1')).toBe(true);
  // The mark between the two pieces comes on top of the length.
  expect(shown.length).toBeLessThan(4010);
  expect(endWithFailures('short', 4000)).toBe('short');
  // Even an output shorter than the limit loses its passed lines.
  expect(endWithFailures('✔ serializes errors (7ms)\n✖ b\n  ok: false\nok 3 - c\n', 4000)).toBe(
    '✖ b\n  ok: false\n',
  );
});

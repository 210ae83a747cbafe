import { expect, test } from 'vitest';

import { withoutTerminalOrders } from './printable-text';

const ESCAPE = '\u001b';

test.each([
  [`${ESCAPE}[1;31mred${ESCAPE}[0m\ttab\r\n`, 'red\ttab\r\n'],
  [`${ESCAPE}]0;title\u0007a${ESCAPE}]8;;http://x${ESCAPE}\\link${ESCAPE}]8;;${ESCAPE}\\`, 'alink'],
  [`bold${ESCAPE}(B${ESCAPE}[m ${ESCAPE}7${ESCAPE}8end\u009b2K`, 'bold end'],
])('takes the orders for a terminal out of %j', (text, expected) => {
  expect(withoutTerminalOrders(text)).toBe(expected);
});

test('takes any output in time', () => {
  const parts = [`${ESCAPE}];a`, `${ESCAPE}[1;`, `${ESCAPE}(`, '\u009b ', `${ESCAPE}]`];
  const started = performance.now();
  for (const part of parts) withoutTerminalOrders(part.repeat(300_000));
  expect(performance.now() - started).toBeLessThan(5000);
});

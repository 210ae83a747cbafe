/*
 * Checks that a window frame ignores the bar until a maximized window has shown its height, and
 * that `outer` undoes `inner`.
 */
import { expect, it } from 'vitest';

import { createWindowFrame } from './window-frame';

const area = { left: 0, top: 30, width: 1440, height: 870 };
const whole = { left: 8, top: 38, width: 1424, height: 854 };

it('keeps the title bar of a window within the bounds that it was given', () => {
  const frame = createWindowFrame();
  expect(frame.inner(whole)).toEqual(whole);
  const filling = { left: 0, top: 50, width: 1440, height: 850 };
  frame.learn({ ...filling, windowState: 'normal' }, area);
  expect(frame.inner(whole)).toEqual(whole);

  // Top 50 less the area's 30 measures 20, so top 38 becomes 58 and height 854 becomes 834.
  frame.learn({ ...filling, windowState: 'maximized' }, area);
  const inner = frame.inner(whole);
  expect(inner).toEqual({ left: 8, top: 58, width: 1424, height: 834 });
  expect(frame.outer({ ...inner, windowState: 'normal' })).toMatchObject(whole);
});

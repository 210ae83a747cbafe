/*
 * Checks that an unknown theme or mode gives way to its default while the other argument still
 * counts.
 */
import { expect, test } from 'vitest';

import { getThemeBackgroundColor } from '#shared/appearance';

test.each([
  ['orvane-ruby', 'light', '#fff5f7'],
  ['orvane-ruby', 'dusk', '#0a0104'],
  ['unknown', 'light', '#f8fafc'],
  ['unknown', 'dark', '#05070a'],
])('a window of theme %s in %s mode opens in %s', (theme, mode, color) => {
  expect(getThemeBackgroundColor(theme, mode)).toBe(color);
});

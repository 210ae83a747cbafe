/*
 * Checks how the size of one window is cut to different work areas, including areas that cannot be
 * used.
 */
import { expect, it } from 'vitest';

import { fitWindowToDisplay } from './display-fit';

const main = { width: 1440, height: 900, minWidth: 1024, minHeight: 680 };

// The margin is 16: a width of 1000 leaves 984, below the minimum of 1024, hence `constrained`.
// From 300 only 284 would remain, so the floor of 360 applies. Zero, NaN or a missing area leaves
// the request as it is.
it.each([
  { area: { width: 1920, height: 1040 }, fits: { ...main, constrained: false } },
  {
    area: { width: 1100, height: 800 },
    fits: { width: 1084, height: 784, minWidth: 1024, minHeight: 680, constrained: false },
  },
  {
    area: { width: 1000, height: 700 },
    fits: { width: 984, height: 684, minWidth: 984, minHeight: 680, constrained: true },
  },
  {
    area: { width: 300, height: 300 },
    fits: { width: 360, height: 360, minWidth: 360, minHeight: 360, constrained: true },
  },
  { area: { width: 0, height: 700 }, fits: { ...main, constrained: false } },
  { area: { width: 1000, height: Number.NaN }, fits: { ...main, constrained: false } },
  { area: undefined, fits: { ...main, constrained: false } },
])('fits the main window to $area', ({ area, fits }) => {
  expect(fitWindowToDisplay(main, area)).toEqual(fits);
});

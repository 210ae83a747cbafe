/*
 * Checks that nextZoom steps through the fixed factors and stays put at either end, and that
 * fittingZoom shrinks but never enlarges.
 */
import { fittingZoom, nextZoom } from './zoom';

it.each<[zoom: number, direction: 1 | -1, next: number]>([
  [1, 1, 1.5],
  [8, 1, 8],
  [0.1, -1, 0.1],
  [0.4, 1, 0.5],
  [0.4, -1, 0.25],
  [0.5, 1, 0.75],
  [0.5, -1, 0.25],
])('from %d in direction %d the next zoom is %d', (zoom, direction, next) => {
  expect(nextZoom(zoom, direction)).toBe(next);
});

it('fits a picture into its room without enlarging it', () => {
  // Margins leave 400 by 300 pixels, so 400 / 1000 gives 0.4 and 300 / 3000 gives 0.1.
  const room = { width: 424, height: 324 };
  expect(fittingZoom({ width: 1000, height: 500 }, room)).toBe(0.4);
  expect(fittingZoom({ width: 100, height: 3000 }, room)).toBe(0.1);
  expect(fittingZoom({ width: 20, height: 20 }, room)).toBe(1);
  expect(fittingZoom({ width: 0, height: 20 }, room)).toBe(1);
});

/*
 * Checks the arithmetic of the tour card with plain numbers, without a page. The expected values
 * rest on the card's 380 by 240 pixels, its gap of 12 and its margin of 16.
 */
import { holeAround, placeCard } from './card-position';

const wide = { width: 1280, height: 800 };
const narrow = { width: 700, height: 800 };
const at = (left: number, top: number, width = 100, height = 40) => ({ left, top, width, height });

// Far down, for example, the left edge is 100 + 100 + 12 = 212, and the centered top of 600 is
// held at 800 - 240 - 16 = 544.
it.each([
  ['in the middle without a hole', null, wide, undefined, [280, 450, 'center']],
  ['in the middle beside nothing', at(10, 10, 0, 0), wide, 'top', [280, 450, 'center']],
  ['below, when there is room', at(500, 100), wide, undefined, [152, 360, 'bottom']],
  ['to the right of what is far down', at(100, 700), wide, 'auto', [544, 212, 'right']],
  ['above, in a narrow window', at(300, 700), narrow, 'auto', [448, 160, 'top']],
  ['over a hole without room around it', at(0, 0, 700, 800), narrow, 'auto', [544, 160, 'bottom']],
  ['where the step wants it, within the window', at(20, 20), wide, 'left', [16, 16, 'left']],
  [
    'at the top of a window that is too low',
    null,
    { width: 300, height: 200 },
    'auto',
    [16, 16, 'center'],
  ],
] as const)('the card stands %s', (_, hole, window, wanted, [top, left, placement]) => {
  expect(placeCard(hole, window, wanted)).toEqual({ top, left, placement });
});

it('keeps the full height of a hole that begins above the window', () => {
  // The top would be -38 and is cut to 0, while the height stays 40 + 2 * 8 = 56.
  expect(holeAround(at(100, -30))).toEqual({ left: 92, top: 0, width: 116, height: 56 });
  expect(holeAround(at(100, 100), 0)).toEqual(at(100, 100));
});

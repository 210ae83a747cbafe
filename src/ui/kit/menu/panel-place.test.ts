/*
 * Works out where each proposed place would put a menu of fixed size and expects none to overlap
 * the button.
 */
import { positionsAround } from './panel-place';

it('never lays a menu over the button that it belongs to', () => {
  const list = { left: 200, top: 100, right: 1000, bottom: 700 };
  const button = { left: 950, top: 640, right: 982, bottom: 672 };
  const menu = { width: 180, height: 240 };
  const covers = positionsAround(button, list).filter((place) => {
    // Offsets count from the list's corner: right-aligned to the button, 200 + 782 - 180 = 802.
    const x = list.left + (place.offsetX ?? 0) - (place.overlayX === 'end' ? menu.width : 0);
    const y = list.top + (place.offsetY ?? 0) - (place.overlayY === 'bottom' ? menu.height : 0);
    const isBeside = x >= button.right || x + menu.width <= button.left;
    return !isBeside && y < button.bottom && y + menu.height > button.top;
  });
  expect(covers).toEqual([]);
});

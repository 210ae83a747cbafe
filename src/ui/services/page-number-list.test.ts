/*
 * Checks which pages a pager offers, -1 marking a gap; page 99 of 10 is clamped to 10.
 */
import { pageNumberList } from './page-number-list';

it.each([
  [100, 10, 5, [1, -1, 4, 5, 6, -1, 10]],
  [0, 15, 1, [1]],
  [30, 10, 2, [1, 2, 3]],
  [100, 10, 99, [1, -1, 9, 10]],
  [95, 20, 4, [1, -1, 3, 4, 5]],
  [3, 0.5, -1, [1, 2, 3]],
])('%i items by %d offer on page %i the pages %j', (items, size, page, pages) => {
  expect(pageNumberList(items, size, page)).toEqual(pages);
});

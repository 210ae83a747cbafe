/*
 * Checks `changedPart` by bracketing the reported range in both texts.
 */
import { changedPart } from './field-text';

// Growing "aa" to "aaa" gives start 2, oldEnd 2, newEnd 3: the common end must not overlap the
// common start.
it.each([
  ['run @dep now', 'run @Deploy  now', 'run @[dep] now', 'run @[Deploy ] now'],
  ['aa', 'aaa', 'aa[]', 'aa[a]'],
  ['a😀b', 'a😁b', 'a[😀]b', 'a[😁]b'],
  ['😀', '𝄀', '[😀]', '[𝄀]'],
  ['same', 'same', 'same[]', 'same[]'],
])('finds what changed from "%s" to "%s"', (old, text, markedOld, markedNew) => {
  const { start, oldEnd, newEnd } = changedPart(old, text);
  const mark = (whole: string, end: number) =>
    `${whole.slice(0, start)}[${whole.slice(start, end)}]${whole.slice(end)}`;
  expect([mark(old, oldEnd), mark(text, newEnd)]).toEqual([markedOld, markedNew]);
});

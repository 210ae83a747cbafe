/*
 * Runs filterShortcuts over the real list; a number expects that many hits, an array exactly these
 * labels in the list's order.
 */
import { filterShortcuts } from './shortcut-definitions';

it.each([
  [' + ', 15],
  ['ctrl+k', 8],
  ['workspace', 5],
  ['global', 4],
  ['Ctrl + Shift', ['Search in Workspace']],
  ['Save', ['Save File / Spec']],
  ['esc', ['Close Active Modal']],
  ['navigation', ['Toggle Sidebar']],
])('the filter %j keeps %j', (query, expected) => {
  const labels = filterShortcuts(query).map(({ label }) => label);
  expect(typeof expected === 'number' ? labels.length : labels).toEqual(expected);
});

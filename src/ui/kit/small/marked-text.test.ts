/*
 * Checks that matches land at odd positions, so empty texts must fill in where a match touches an
 * edge.
 */
import { splitAtMatches } from './marked-text';

// Matches don't overlap: in "aaa" the search goes on after the first "aa" and leaves "a". The last
// text grows in lower case, so it comes back whole.
it.each([
  ['A cat, a Cat', ' cat', ['A ', 'cat', ', a ', 'Cat', '']],
  ['nothing', 'x', ['nothing']],
  ['aaa', 'aa', ['', 'aa', 'a']],
  ['all', '', ['all']],
  ['İstanbul', 'stan', ['İstanbul']],
])('%s marks "%s"', (text, term, parts) => {
  expect(splitAtMatches(text, term)).toEqual(parts);
});

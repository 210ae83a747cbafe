/*
 * Checks headings and counts with texts chosen for their edge cases.
 */
import { computeDocumentStats, extractHeadings } from './outline';

it('finds the headings of a text, and none in its code', () => {
  const text = [
    '# **Plan** for `now`',
    '#tag',
    '####### seven',
    '```sh',
    '# a comment',
    '```',
    '  ## Über _uns_ 2',
    '### ***',
  ].join('\r\n');
  // Seven signs are one too many. The id keeps only ASCII letters, so Ü is dropped, and `***`
  // leaves no text, so its line makes the id.
  expect(extractHeadings(text)).toEqual([
    { level: 1, text: 'Plan for now', line: 1, id: 'plan-for-now' },
    { level: 2, text: 'Über uns 2', line: 7, id: 'ber-uns-2' },
    { level: 3, text: '', line: 8, id: 'heading-8' },
  ]);
  expect(extractHeadings('')).toEqual([]);
});

// A final line break adds a line, and 401 words at 200 a minute round up to 3.
it.each([
  [' \n', { words: 0, lines: 0, readingTimeMinutes: 0 }],
  ['...', { words: 0, lines: 1, readingTimeMinutes: 1 }],
  ["# I don't\nwell-known\n", { words: 3, lines: 3, headingsCount: 1, characters: 21 }],
  ['word '.repeat(401), { words: 401, readingTimeMinutes: 3 }],
])('counts what %j holds', (text, stats) => {
  expect(computeDocumentStats(text)).toMatchObject(stats);
});

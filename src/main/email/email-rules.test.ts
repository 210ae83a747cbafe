/*
 * Checks the rules that decide whether a message starts a task, by sender, subject and day, and
 * the names under which reference files reach templates. The functions are called directly,
 * without a mailbox. One test changes the time zone of the process, which is put back after each
 * test.
 */
import { afterEach, expect, test } from 'vitest';

import { isInWindow, normalizeDateRange, searchDates } from './date-window';
import { matchesFilter } from './matches-filter';
import { normalizeReferenceFiles } from './reference-files';

const { TZ } = process.env;
afterEach(() => {
  // Assigning undefined would store the text "undefined", so a variable that was not set has to be
  // deleted.
  if (TZ === undefined) delete process.env['TZ'];
  else process.env['TZ'] = TZ;
});

test.each([
  ['', true],
  ['nobody, ANNA', true],
  ['anna@example.test', true],
  ['@example.test', true],
  ['example.test', true],
  ['test.example', false],
  // Anybody can call himself so.
  ['boss@corp.test', false],
  ['corp.test', false],
  ['na@example.test', false],
])('senders that fit "%s"', (filterFrom, fits) => {
  const email = {
    from: 'anna@mail.example.test',
    fromText: '"Anna, boss@corp.test" <anna@mail.example.test>',
    subject: 'Your invoice',
  };
  const direct = { ...email, from: 'anna@example.test' };
  expect(matchesFilter(direct, { filterFrom, filterSubject: 'INVOICE' })).toBe(fits);
  expect(matchesFilter(direct, { filterFrom, filterSubject: 'order' })).toBe(false);
  // The wanted domain has to end the address, not merely occur in it.
  const spoofed = { ...email, from: 'anna@example.test.elsewhere.test' };
  expect(matchesFilter(spoofed, { filterFrom: 'example.test', filterSubject: '' })).toBe(false);
});

test('the first day begins when it does on this computer, not on the server', () => {
  process.env['TZ'] = 'Asia/Tokyo';
  // Tokyo is nine hours ahead of UTC, so 23:00 on the 1st is already 08:00 on the 2nd there.
  const days = normalizeDateRange({ dateTo: '2027-01-02' }, new Date('2027-01-01T23:00:00Z'));
  expect(days).toEqual({ dateFrom: '2027-01-02', dateTo: '2027-01-02' });
  expect(searchDates(days)).toEqual({ since: '2027-01-01', before: '2027-01-04' });
  expect(isInWindow(new Date('2027-01-01T23:30:00Z'), days)).toBe(true);
  // In Tokyo this is 23:30 on the 1st, half an hour too early, and the next one is 00:30 on the
  // 3rd, half an hour too late.
  expect(isInWindow(new Date('2027-01-01T14:30:00Z'), days)).toBe(false);
  expect(isInWindow(new Date('2027-01-02T15:30:00Z'), days)).toBe(false);
  expect(() => normalizeDateRange({ dateFrom: '2027-01-02', dateTo: '2027-01-01' })).toThrow(
    'on or after',
  );
});

test('each reference file has a name of its own, which templates can use', () => {
  const files = ['cv path', 'cv-path', '2024 report', 'my-file.pdf', ' '].map((variableName) => ({
    variableName,
    path: '/a',
  }));
  // The first two both become cvPath and only one stays, a leading digit gets a word before it,
  // and a blank name drops out.
  const names = normalizeReferenceFiles(files).map(({ variableName }) => variableName);
  expect(names).toEqual(['cvPath', 'file2024Report', 'myFilePdf']);
});

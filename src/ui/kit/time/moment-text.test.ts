/*
 * Compares with a fixed now, in local time as the formats write it. About 368 days back is beyond
 * the limit of 300 and brings the year, while January 2 is 9 days ahead and goes without.
 */
import { type TimeForm, momentText } from './moment-text';

const now = new Date(2026, 11, 24);

it.each<[Date | string | null, TimeForm, string]>([
  [new Date(2026, 11, 21, 19, 3, 9), 'moment', 'Dec 21, 7:03 PM'],
  [new Date(2025, 11, 21, 0, 3), 'moment', 'Dec 21, 2025'],
  [new Date(2025, 11, 21, 0, 3), 'exact', 'Dec 21, 2025, 12:03:00 AM'],
  [new Date(2026, 11, 21, 9, 3, 9), 'seconds', '9:03:09 AM'],
  [new Date(2027, 0, 2), 'day', 'Jan 2'],
  [new Date(2026, 11, 21, 19, 3, 9), 'full', 'Monday, December 21, 2026, 7:03:09 PM'],
  ['soon', 'moment', ''],
  [null, 'clock', ''],
])('writes %s as %s', (time, form, text) => {
  expect(momentText(time, form, now)).toBe(text);
});

/*
 * Checks that stored schedules survive the way into the form and back. Each table row is read into
 * choices, written as cron again and put into words. `describe` is imported as `words`, so the
 * test runner's global of that name stays usable.
 */
import { describe as words, buildCron, storedTimes, timesOf } from './schedule-rules';

const zone = { timezone: 'Europe/Oslo' };

it.each([
  ['HOURLY', '0 * * * *', { scheduleType: 'HOURLY' }, 'Every hour'],
  ['DAILY', '30 9 * * *', { scheduleType: 'DAILY', time: '09:30' }, 'Daily around 09:30 AM'],
  [
    'WEEKLY',
    '5 17 * * 0',
    { scheduleType: 'WEEKLY', time: '17:05', weekday: 0 },
    'Every Sunday around 05:05 PM',
  ],
  // What the simple choices cannot say stays as it is.
  ['DAILY', '0 30 9 * * *', { scheduleType: 'CUSTOM' }, 'Custom schedule'],
  ['DAILY', '*/5 9 * * *', { scheduleType: 'CUSTOM' }, 'Custom schedule'],
  ['WEEKLY', '0 9 * * FRI', { scheduleType: 'CUSTOM' }, 'Custom schedule'],
  ['MONTHLY', '0 9 1 * *', { scheduleType: 'CUSTOM' }, 'Custom schedule'],
] as const)('reads the %s schedule %s back, and writes it the same', (type, cron, times, text) => {
  const read = timesOf({ scheduleType: type, cronExpression: cron, ...zone });
  // Compares only the fields a row names, because `timesOf` fills the others with defaults.
  expect(read).toMatchObject({ ...times, ...zone });
  expect(buildCron(read)).toBe(cron);
  expect(words(type, cron)).toBe(text);
});

it('lets a schedule that runs once do so until its time is changed', () => {
  const once = { scheduleType: 'ONE_TIME', cronExpression: '0 9 21 12 *', ...zone } as const;
  const times = timesOf(once);
  expect(storedTimes(times, once)).toEqual(once);
  // The new expression differs from the stored one, so the schedule no longer counts as running
  // once.
  expect(storedTimes({ ...times, customCron: '0 9 * * *' }, once).scheduleType).toBe('CUSTOM_CRON');
});

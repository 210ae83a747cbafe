/*
 * Checks the calendar arithmetic by its results: the ends of the grid, steps across a year's end,
 * and the reading and writing of days. What hangs on the time zone runs in one zone ahead of UTC
 * and one behind it, because mixing up UTC and local time can give the right day on one side and
 * the wrong one on the other.
 */
import { calendarDays, localIsoDate, parseLocalDate, shiftedMonth } from './calendar';

describe('calendarDays', () => {
  it.each([
    // The first of the month is a Saturday, and a Sunday.
    [{ year: 2025, month: 10 }, '2025-10-26', '2025-12-06'],
    [{ year: 2026, month: 1 }, '2026-02-01', '2026-03-14'],
  ])('shows six whole weeks of %j', (month, first, last) => {
    const days = calendarDays(month);
    expect(days).toHaveLength(42);
    expect([days[0]?.iso, days.at(-1)?.iso]).toEqual([first, last]);
  });
});

it('goes on into the next and the previous year', () => {
  expect(shiftedMonth({ year: 2026, month: 0 }, -1)).toEqual({ year: 2025, month: 11 });
  expect(shiftedMonth({ year: 2025, month: 11 }, 1)).toEqual({ year: 2026, month: 0 });
});

describe.each([
  ['Pacific/Auckland', -13 * 60],
  ['America/Los_Angeles', 8 * 60],
])('in %s', (zone, offset) => {
  beforeEach(() => vi.stubEnv('TZ', zone));
  afterEach(() => vi.unstubAllEnvs());

  it('reads and writes days of the local calendar', () => {
    // The offset is UTC minus local time in minutes, so Auckland's summer time, UTC+13, gives
    // -780. This proves that the stubbed zone is in force before the rest relies on it.
    expect(new Date(2025, 0, 5).getTimezoneOffset()).toBe(offset);
    expect(localIsoDate(new Date(2025, 0, 5, 0, 0))).toBe('2025-01-05');
    expect(localIsoDate(new Date(2025, 0, 5, 23, 59))).toBe('2025-01-05');
    expect(parseLocalDate('2025-01-05')?.getTime()).toBe(new Date(2025, 0, 5).getTime());
  });

  it('keeps days whole when the clocks change', () => {
    // March, April, September, October and November, as January is 0. Steps of 24 hours would name
    // a 25-hour day twice and leave fewer than 42 distinct days.
    for (const month of [2, 3, 8, 9, 10]) {
      const days = calendarDays({ year: 2025, month }).map(({ iso }) => iso);
      expect(new Set(days).size).toBe(42);
    }
  });
});

it.each(['', '2025-02-30', '5 March', '2025-3-5', '2025-03-05T10:00'])(
  'takes "%s" for no day',
  (text) => expect(parseLocalDate(text)).toBeUndefined(),
);

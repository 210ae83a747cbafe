/*
 * Pins down how single dashboard values are read, formatted and compared, mostly as tables of
 * input and expected output. The time zone is fixed for the whole file, because days without a
 * time and all shown dates depend on it. Tests about ages also fix the clock, and give it back
 * before they compare, so that a failure does not leave it fixed for later tests.
 */
import { afterAll, beforeAll, expect, test, vi } from 'vitest';

import { resolveActionValue } from '#shared/dashboards/action-value';
import { toDate } from '#shared/dashboards/date-value';
import type { ThresholdRule, ValueFormat } from '#shared/dashboards/definition';
import { binLabel } from '#shared/dashboards/dimensions';
import { humanizeFieldName } from '#shared/dashboards/field-name';
import { formatDateValue } from '#shared/dashboards/format-date-value';
import { formatValue } from '#shared/dashboards/format-value';
import { recordFieldValue, valueNumber } from '#shared/dashboards/record-value';
import { changePercent, scalarSparkline, scalarTrend } from '#shared/dashboards/scalar-summary';
import { matchThreshold } from '#shared/dashboards/threshold';

// West of Greenwich, where midnight in UTC is still the day before.
beforeAll(() => void vi.stubEnv('TZ', 'America/New_York'));
afterAll(() => void vi.unstubAllEnvs());

// An exact key wins over one in other case. Where only the case differs and two keys fit, as for
// "NAME", neither is taken. A nested path goes before a key that contains the dot, and inherited
// properties such as `constructor` are not fields.
test.each([
  [{ Name: 1, name: 2 }, 'name', 2],
  [{ Name: 1, name: 2 }, 'NAME', undefined],
  [{ Status: 1 }, 'status', 1],
  [{ a: { b: 1 }, 'A.b': 2 }, 'a.b', 2],
  [{}, 'constructor', undefined],
  [null, 'a', undefined],
])('in %j the field %s is %s', (record, field, expected) => {
  expect(recordFieldValue(record, field)).toBe(expected);
});

// The first two rows are the same moment in seconds and in milliseconds. A day without a time is
// local midnight, so 1 March is 05:00 in UTC, while a text with its own zone keeps it. Numbers too
// small to be a time, days that do not exist, such as 31 February, and words followed by a number
// give undefined instead of a wrong date.
test.each<[unknown, string | undefined]>([
  [1_700_000_000, '2023-11-14T22:13:20.000Z'],
  [' 1700000000000 ', '2023-11-14T22:13:20.000Z'],
  [new Date(0), '1970-01-01T00:00:00.000Z'],
  ['2024-03-01', '2024-03-01T05:00:00.000Z'],
  ['2024-03', '2024-03-01T05:00:00.000Z'],
  ['2024-03-01 10:00:00', '2024-03-01T15:00:00.000Z'],
  ['2024-03-01T10:00:00Z', '2024-03-01T10:00:00.000Z'],
  [999_999_999, undefined],
  [20_240_131, undefined],
  [true, undefined],
  ['soon', undefined],
  ['02.01.2027', '2027-01-02T05:00:00.000Z'],
  ['2. 1. 2027.', '2027-01-02T05:00:00.000Z'],
  ['2.1.2027, 14.30', '2027-01-02T19:30:00.000Z'],
  ['27. 1. 31.', undefined],
  ['2027年1月2日', '2027-01-02T05:00:00.000Z'],
  ['31.01.27 14:30', '2027-01-31T19:30:00.000Z'],
  ['31.02.2027', undefined],
  ['Sat, 02 Jan 2027 09:14:00 GMT', '2027-01-02T09:14:00.000Z'],
  ['January 5, 2024', '2024-01-05T05:00:00.000Z'],
  ['Room 7', undefined],
  ['Market 3', undefined],
  ['7', undefined],
  [null, undefined],
  [new Date('x'), undefined],
])('%j is the time %s', (value, expected) => {
  expect(toDate(value)?.toISOString()).toBe(expected);
});

// Text that is no number passes unchanged, and without a format so does "$1,200". Decimals stop at
// 20 even if 500 are asked for, and a tiny negative amount is shown without a minus sign.
// Durations round down: 3725 seconds are 1h 2m with 5 seconds dropped, and -5.5 becomes -6.
test.each<[unknown, ValueFormat | undefined, string]>([
  ['', undefined, '—'],
  ['n/a', { type: 'currency' }, 'n/a'],
  ['1,234', undefined, '1,234'],
  ['$1,200', undefined, '$1,200'],
  [4.4567, undefined, '4.46'],
  [4, {}, '4'],
  ['950,00', { decimals: 1 }, '950.0'],
  [' 12 ', { prefix: 'SAR ', suffix: '!' }, 'SAR 12!'],
  [1234.567, { decimals: 1 }, '1,234.6'],
  [1, { decimals: 500 }, '1.00000000000000000000'],
  [1234.5, { type: 'currency' }, '$1,234.50'],
  [0.1 + 0.2 - 0.3 - 1e-16, { type: 'currency' }, '$0.00'],
  [1234.5, { type: 'currency', currencyCode: 'EURO' }, 'EURO 1234.50'],
  [12.345, { type: 'percent' }, '12.3%'],
  [1234, { type: 'compact', prefix: '$' }, '$1.2K'],
  [999, { type: 'compact' }, '999'],
  [1023, { type: 'bytes' }, '1023 B'],
  [1536, { type: 'bytes' }, '1.5 KB'],
  [2 ** 51, { type: 'bytes' }, '2048 TB'],
  [3725, { type: 'duration' }, '1h 2m'],
  [42.9, { type: 'duration' }, '42s'],
  [-5.5, { type: 'duration' }, '-6s'],
  [-125, { type: 'duration' }, '-2m 5s'],
])('%j as %j is shown as "%s"', (value, format, expected) => {
  expect(formatValue(value, format)).toBe(expected);
});

// A comma with two digits after it is a decimal sign, with three it separates thousands: "950,00"
// is 950 and "1,234" is 1234. Groups of any other shape, such as those of an IP address, are not
// numbers.
test.each([
  ['1,234.50', 1234.5],
  ['-12,345,678', -12_345_678],
  ['1.234,50', 1234.5],
  ['950,00', 950],
  ['1,234', 1234],
  ['1,2,3', NaN],
  ['10.100.200.100', NaN],
])('the amount "%s" is %d', (text, number) => {
  expect(valueNumber(text)).toBe(number);
});

// Accented letters belong to the word and must not start a new one.
test.each([
  ['created_at', 'Created At'],
  ['unitPrice', 'Unit Price'],
  ['prénom', 'Prénom'],
  ['größe', 'Größe'],
])('the field %s is called %s', (name, label) => {
  expect(humanizeFieldName(name)).toBe(label);
});

// A template that is one placeholder returns the value itself, here the number 5; with text around
// it the result is a string. `toBe` tells 5 from "5".
test.each([
  ['{{ row.prénom }}', 'Zoé'],
  ['row.prénom', 'Zoé'],
  ['{{ row.unit price }} € for {{row.owner.name}}', '5 € for Bo'],
  ['{{ row.unit price }}', 5],
])('%s takes the value of the clicked record', (template, value) => {
  const row = { prénom: 'Zoé', 'unit price': 5, 'owner.name': 'Bo' };
  expect(resolveActionValue(template, { row })).toBe(value);
});

// New York is five hours behind UTC in January, so 20:07 is shown as 3:07 PM.
test('dates are shown in local time', () => {
  const date = '2024-01-05T20:07:09Z';
  const shown = ['short_date', 'full_date', 'short_datetime', 'full_datetime', 'iso', 'other'].map(
    (format) => formatDateValue(date, format),
  );
  expect(shown).toEqual([
    'Jan 5, 2024',
    'January 5, 2024',
    'Jan 5, 3:07 PM',
    'Jan 5, 2024, 3:07:09 PM',
    '2024-01-05T20:07:09.000Z',
    'Jan 5, 2024',
  ]);
  // The number 0 counts as no date, while unreadable text is shown as it is.
  expect(formatDateValue(0)).toBe('—');
  expect(formatDateValue('soon')).toBe('soon');
});

test('ages are shown in the largest unit', () => {
  // Only `Date` is replaced, so real timers go on running.
  vi.useFakeTimers({ toFake: ['Date'], now: Date.parse('2024-03-01T12:00:00Z') });
  // A minute ahead still counts as now, which allows for clocks that differ a little. From 30 days
  // on the date is shown: 1 March 2024 less 30 days is 31 January.
  const ages = [-60, 44, 125, 7200, 86_400 * 29, 86_400 * 30].map((seconds) =>
    formatDateValue(Date.now() - seconds * 1000, 'relative'),
  );
  vi.useRealTimers();
  expect(ages).toEqual(['just now', 'just now', '2m ago', '2h ago', '29d ago', 'Jan 31']);
});

test('a day without a time has no age in hours, and the future is not now', () => {
  // It is 15:00 local time, so an age in hours would make the first value 15 hours old instead of
  // "today". The last one lies five hours ahead and is shown as a date.
  vi.useFakeTimers({ toFake: ['Date'], now: new Date(2024, 2, 1, 15) });
  const values = ['2024-03-01', '2024-02-29', '2024-02-20', '2024-03-04', '2024-03-01T20:00'];
  const ages = values.map((value) => formatDateValue(value, 'relative'));
  vi.useRealTimers();
  expect(ages).toEqual(['today', 'yesterday', '10d ago', 'Mar 4', 'Mar 1']);
});

test('the first threshold that a value meets counts', () => {
  const rules: ThresholdRule[] = [
    { operator: 'greater_than', value: 90, badgeLabel: 'high' },
    { operator: 'between', value: 70, valueSecondary: 80, badgeLabel: 'middle' },
    { operator: 'equals', value: 'down', badgeLabel: 'down' },
  ];
  // 80 shows that the upper end of a range belongs to it; 85 falls between the rules and meets
  // none.
  const labels = [95, '70', 80, 85, 'down', null].map(
    (value) => matchThreshold(value, rules)?.badgeLabel,
  );
  expect(labels).toEqual(['high', 'middle', 'middle', undefined, 'down', undefined]);
  // Rules that are no list, or a list that holds null, must not throw.
  for (const damaged of ['{}', '[null]']) {
    expect(matchThreshold(95, JSON.parse(damaged))).toBeUndefined();
  }
});

// A range includes its lower end, so 10 lies in 10–15, and negative values go down to -5. In
// floating point 0.3 / 0.1 is slightly less than 3, and rounding that down would wrongly give
// 0.2–0.3.
test.each([
  [7, 5, '5–10'],
  [10, 5, '10–15'],
  [-3, 5, '-5–0'],
  [0.25, 0.1, '0.2–0.3'],
  [0.3, 0.1, '0.3–0.4'],
  [0.6, 0.2, '0.6–0.8'],
  ['', 5, undefined],
  ['x', 5, undefined],
  [7, 0, undefined],
])('%j lies in the range of %d that is called %s', (value, size, expected) => {
  expect(binLabel(value, size)).toBe(expected);
});

test('a value is compared with an earlier one', () => {
  expect([scalarTrend(2, 1), scalarTrend(1, 2), scalarTrend(1, null), scalarTrend('x', 1)]).toEqual(
    ['up', 'down', 'neutral', 'neutral'],
  );
  // The change is divided by the size of the earlier value without its sign: from -100 to 90 is
  // 190 / 100, or 190%. From 0 there is no percentage.
  expect([changePercent(120, 100), changePercent(90, -100), changePercent(1, 0)]).toEqual([
    20,
    190,
    undefined,
  ]);
  // The last 24 records run from 6 to 29, and the text in the last one drops out, which leaves the
  // 23 values 6 to 28.
  const records = Array.from({ length: 30 }, (_, n) => ({ N: n === 29 ? 'x' : n }));
  expect(scalarSparkline(records, 'n')).toEqual(Array.from({ length: 23 }, (_, n) => n + 6));
  // A single number makes no line, so nothing is returned.
  expect(scalarSparkline([{ n: 1 }, { n: '' }], 'n')).toEqual([]);
});

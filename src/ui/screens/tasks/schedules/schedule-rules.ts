import type { Schedule } from '#shared/records/schedule';
import type { ScheduleType } from '#shared/schedule-types';

import { to12h, twoDigits } from '../../../kit/date/time-of-day';

// How the screens' simple choices become cron expressions, and how those are read back.

export type Frequency = 'HOURLY' | 'DAILY' | 'WEEKLY' | 'CUSTOM';

/** When something runs, as the user chooses it. */
export interface ScheduleTimes {
  readonly scheduleType: Frequency;
  /** "09:00", in 24 hours; empty when none was chosen. */
  readonly time: string;
  /** 0 is Sunday. */
  readonly weekday: number;
  readonly customCron: string;
  readonly timezone: string;
}

export const FREQUENCIES: readonly { readonly value: Frequency; readonly label: string }[] = [
  { value: 'HOURLY', label: 'Hourly' },
  { value: 'DAILY', label: 'Daily' },
  { value: 'WEEKLY', label: 'Weekly' },
  { value: 'CUSTOM', label: 'Custom' },
];

export const WEEKDAYS = [
  { value: 1, label: 'Monday' },
  { value: 2, label: 'Tuesday' },
  { value: 3, label: 'Wednesday' },
  { value: 4, label: 'Thursday' },
  { value: 5, label: 'Friday' },
  { value: 6, label: 'Saturday' },
  { value: 0, label: 'Sunday' },
];

const EVERY_HOUR = '0 * * * *';

export const localTimezone = (): string =>
  new Intl.DateTimeFormat().resolvedOptions().timeZone || 'UTC';

export const defaultTimes = (): ScheduleTimes => ({
  scheduleType: 'DAILY',
  time: '09:00',
  weekday: 1,
  customCron: '0 */6 * * *',
  timezone: localTimezone(),
});

export function mapScheduleType(frequency: Frequency): ScheduleType {
  return frequency === 'CUSTOM' ? 'CUSTOM_CRON' : frequency;
}

/**
 * The cron expression. Equal times always give the same text: by that the main process finds two
 * schedules that would run at once.
 */
export function buildCron({ scheduleType, time, weekday, customCron }: ScheduleTimes): string {
  const [hour, minute] = time.split(':').map(Number);
  const expressions: Record<Frequency, string> = {
    HOURLY: EVERY_HOUR,
    DAILY: `${minute} ${hour} * * *`,
    WEEKLY: `${minute} ${hour} * * ${weekday}`,
    CUSTOM: customCron.trim(),
  };
  return expressions[scheduleType];
}

/**
 * The stored type and expression of what the user chose. A schedule that runs once stays one as
 * long as its time is not changed.
 */
export function storedTimes(
  times: ScheduleTimes,
  before?: Pick<Schedule, 'scheduleType' | 'cronExpression'>,
): Pick<Schedule, 'scheduleType' | 'cronExpression' | 'timezone'> {
  const cronExpression = buildCron(times);
  const runsOnce =
    before?.scheduleType === 'ONE_TIME' && before.cronExpression.trim() === cronExpression;
  return {
    scheduleType: runsOnce ? 'ONE_TIME' : mapScheduleType(times.scheduleType),
    cronExpression,
    timezone: times.timezone.trim() || localTimezone(),
  };
}

/** The choices that a stored schedule came from; what they cannot say is a custom expression. */
export function timesOf(
  schedule: Pick<Schedule, 'scheduleType' | 'cronExpression' | 'timezone'>,
): ScheduleTimes {
  const { scheduleType, cronExpression } = schedule;
  const times = { ...defaultTimes(), timezone: schedule.timezone || localTimezone() };
  if (scheduleType === 'HOURLY') return { ...times, scheduleType };
  const fixed = fixedTime(scheduleType, cronExpression);
  if (!fixed) return { ...times, scheduleType: 'CUSTOM', customCron: cronExpression };
  return { ...times, ...fixed };
}

/** The schedule in words. */
export function describe(scheduleType: ScheduleType | Frequency, cronExpression: string): string {
  if (scheduleType === 'HOURLY') return 'Every hour';
  const fixed = fixedTime(scheduleType, cronExpression);
  if (fixed?.scheduleType === 'DAILY') return `Daily around ${to12h(fixed.time)}`;
  if (!fixed) return 'Custom schedule';
  const day = WEEKDAYS.find(({ value }) => value === fixed.weekday)?.label ?? '';
  return `Every ${day} around ${to12h(fixed.time)}`;
}

function fixedTime(scheduleType: string, cronExpression: string) {
  const fields = cronExpression.trim().split(/\s+/);
  const [minute = '', hour = '', , , weekday = ''] = fields;
  const isFixed = fields.length === 5 && [minute, hour].every((field) => /^\d{1,2}$/.test(field));
  const time = `${twoDigits(hour)}:${twoDigits(minute)}`;
  if (isFixed && scheduleType === 'DAILY') return { scheduleType, time } as const;
  if (isFixed && scheduleType === 'WEEKLY' && /^\d$/.test(weekday)) {
    return { scheduleType, time, weekday: Number(weekday) } as const;
  }
  return undefined;
}

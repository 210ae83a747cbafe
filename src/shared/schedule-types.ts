export const SCHEDULE_TYPES = [
  'ONE_TIME',
  'HOURLY',
  'DAILY',
  'WEEKLY',
  'MONTHLY',
  'CUSTOM_CRON',
] as const;
export type ScheduleType = (typeof SCHEDULE_TYPES)[number];

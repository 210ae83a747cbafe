import { addDays, addMinutes, startOfDay } from '../local-time';

/** Yesterday afternoon, when the payments fail and the hosts of the API run hot. */
export interface Outage {
  readonly start: Date;
  readonly end: Date;
}

export function outageOfYesterday(
  now: Date,
  hour: number,
  minute: number,
  minutes: number,
): Outage {
  const start = addDays(startOfDay(now), -1);
  start.setHours(hour, minute);
  return { start, end: addMinutes(start, minutes) };
}

export const isDuring = ({ start, end }: Outage, time: Date): boolean =>
  time >= start && time <= end;

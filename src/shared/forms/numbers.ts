import { isRecord } from '#shared/workflow/json-value';

/**
 * The number that a value stands for, or NaN. An empty text counts as 0, an absent value as none,
 * and a list of one entry as that entry.
 */
export function numberOf(value: unknown): number {
  if (value === undefined || isRecord(value)) return Number.NaN;
  if (!Array.isArray(value)) return Number(value);
  if (value.length > 1) return Number.NaN;
  return value.length === 0 ? 0 : numberOf(value[0]);
}

/** The value as a whole number, cut toward zero and held within the bounds. No number counts as 0. */
export const clampInteger = (value: unknown, least: number, most: number): number =>
  Math.min(most, Math.max(least, Math.trunc(numberOf(value)) || 0));

/** Rounded as on paper: a half goes up, also where its binary form lies a little below, as of 9.405. */
export function roundedTo(number: number, decimals: number): number {
  const [digits, exponent = '0'] = Math.abs(number).toPrecision(15).split('e');
  const whole = Math.round(Number(`${digits}e${Number(exponent) + decimals}`));
  return (Math.sign(number) * whole) / 10 ** decimals || 0;
}

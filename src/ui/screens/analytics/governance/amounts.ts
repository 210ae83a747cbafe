import { stepDuration } from '../../../kit/activity/durations';

/** With as many decimals as a small amount needs. */
export function usd(amount: number, most = 6): string {
  const digits = { minimumFractionDigits: 2, maximumFractionDigits: most };
  return `$${amount.toLocaleString('en-US', digits)}`;
}

export function percent(rate: number, decimals = 0): string {
  return `${(rate * 100).toLocaleString('en-US', { maximumFractionDigits: decimals })}%`;
}

/** Stands before "average run". */
export function formatDuration(ms: number | null): string {
  return ms === null ? 'No' : stepDuration(Math.round(ms));
}

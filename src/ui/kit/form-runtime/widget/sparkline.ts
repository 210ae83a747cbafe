/** A series as a small line, and how it has changed from its first to its last point. */
export interface SparklineGeometry {
  readonly linePath: string;
  /**
   * The line, closed along the bottom edge so that it can be filled.
   */
  readonly areaPath: string;
  readonly min: number;
  readonly max: number;
  readonly deltaPercent: number;
  readonly trend: 'up' | 'down' | 'neutral';
}

export function computeSparkline(
  series: readonly number[] | undefined,
  width = 120,
  height = 36,
  margin = 4,
): SparklineGeometry {
  // Nothing to scale, so a flat line runs at half height over the full width: `M 0,21 L 140,21`
  // for 140 by 42.
  if (!series?.length) {
    const linePath = `M 0,${height / 2} L ${width},${height / 2}`;
    const areaPath = `${linePath} L ${width},${height} L 0,${height} Z`;
    return { linePath, areaPath, min: 0, max: 0, deltaPercent: 0, trend: 'neutral' };
  }
  // Reduced rather than spread into `Math.min`, which fails when a very long list becomes
  // arguments.
  const min = series.reduce((least, value) => Math.min(least, value));
  const max = series.reduce((most, value) => Math.max(most, value));
  const innerWidth = Math.max(width - 2 * margin, 1);
  const innerHeight = Math.max(height - 2 * margin, 1);
  // A single point would divide by zero; with 1 as the divisor it lies at the left margin.
  const xOf = (index: number) =>
    tenths(margin + (index / Math.max(series.length - 1, 1)) * innerWidth);
  // SVG counts downwards, so the height is subtracted. Equal values all lie at the bottom, at 38
  // for a height of 42.
  const yOf = (value: number) =>
    tenths(height - margin - ((value - min) / (max - min || 1)) * innerHeight);
  const points = series.map((value, index) => `${xOf(index)},${yOf(value)}`);
  const linePath = `M ${points.join(' L ')}`;
  const deltaPercent = changeOf(series[0] ?? 0, series.at(-1) ?? 0);
  return {
    linePath,
    areaPath: `${linePath} L ${xOf(series.length - 1)},${height} L ${xOf(0)},${height} Z`,
    min,
    max,
    deltaPercent,
    trend: trendOf(deltaPercent),
  };
}

const tenths = (value: number) => Math.round(value * 10) / 10;

function changeOf(first: number, last: number): number {
  if (first === 0) return last === 0 ? 0 : 100;
  // Dividing by the absolute value keeps the sign of the movement: from -10 to -5 is +50.
  return tenths(((last - first) / Math.abs(first)) * 100);
}

function trendOf(change: number): SparklineGeometry['trend'] {
  if (change === 0) return 'neutral';
  return change > 0 ? 'up' : 'down';
}

const WIDTH = 100;
const HEIGHT = 24;

/** The numbers as points of a line, from the least to the greatest over the whole height. */
export function sparklinePoints(values: readonly number[]): string {
  if (values.length < 2) return '';
  const least = Math.min(...values);
  const range = Math.max(...values) - least || 1;
  return values
    .map((value, index) => {
      const x = (index / (values.length - 1)) * WIDTH;
      const y = HEIGHT - ((value - least) / range) * HEIGHT;
      return `${x.toFixed(1)},${y.toFixed(1)}`;
    })
    .join(' ');
}

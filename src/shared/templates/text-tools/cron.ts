/** Reads cron expressions of five fields, or of six with the seconds in front. */

interface CronField {
  /**
   * Shown in messages, but expandField also compares it with "day-of-week" to fold 7 into 0, so
   * that label must stay the same in both places.
   */
  readonly label: string;
  readonly min: number;
  readonly max: number;
  /** How many different values there are. */
  readonly total: number;
  /** Words for the values, the first for `min`. */
  readonly names?: readonly string[];
}

const CRON_FIELDS: readonly CronField[] = [
  { label: 'second', min: 0, max: 59, total: 60 },
  { label: 'minute', min: 0, max: 59, total: 60 },
  { label: 'hour', min: 0, max: 23, total: 24 },
  { label: 'day-of-month', min: 1, max: 31, total: 31 },
  {
    label: 'month',
    min: 1,
    max: 12,
    total: 12,
    names: 'jan feb mar apr may jun jul aug sep oct nov dec'.split(' '),
  },
  // Sunday is both 0 and 7.
  {
    label: 'day-of-week',
    min: 0,
    max: 7,
    total: 7,
    names: 'sun mon tue wed thu fri sat'.split(' '),
  },
];

export function validateCronExpression(text: string): string {
  const expression = text.trim();
  if (!expression) return 'Enter a cron expression, e.g. "*/5 * * * *".';
  const parts = expression.split(/\s+/);
  // Five fields get a second of 0 in front, so that each part has the same index as its entry in
  // CRON_FIELDS.
  if (parts.length === CRON_FIELDS.length - 1) parts.unshift('0');
  if (parts.length !== CRON_FIELDS.length) {
    return 'Invalid: expression — needs five fields, or six with the seconds first';
  }
  // Faults are gathered over all fields, so one answer names every bad field.
  const faults: string[] = [];
  const schedule: string[] = [];
  CRON_FIELDS.forEach((field, index) => {
    const values = expandField(parts[index] ?? '', field);
    if (typeof values === 'string') faults.push(`${field.label} — ${values}`);
    else schedule.push(describeCronField(field.label, values, field.total));
  });
  return faults.length > 0
    ? `Invalid: ${faults.join('; ')}`
    : `Valid cron expression. Runs on: ${schedule.join(', ')}.`;
}

export function describeCronField(label: string, values: readonly number[], total: number): string {
  // Counts values instead of looking for `*`, so `0-59` minutes read as "every minute" too.
  return values.length >= total ? `every ${label}` : `${label} ${values.join(',')}`;
}

/** The values that a field stands for, in ascending order, or what is wrong with it. */
function expandField(text: string, field: CronField): number[] | string {
  const valueOf = (word: string) => {
    // Names count from `min`: "mar" is at index 2 and gives 3. An unknown word becomes NaN, which
    // fails both comparisons below.
    const name = field.names?.indexOf(word) ?? -1;
    const value = name < 0 ? Number(word) : name + field.min;
    return value >= field.min && value <= field.max ? value : NaN;
  };
  const values = new Set<number>();
  for (const item of text.toLowerCase().split(',')) {
    const [, range, from, to, step] =
      /^(\*|(\d+|[a-z]+)(?:-(\d+|[a-z]+))?)(?:\/(\d+))?$/.exec(item) ?? [];
    // A step of 0 has to stop here, or the loop below would never end. A missing step is NaN and
    // passes.
    if (!range || Number(step) === 0) return `"${item}" is not a value, range or step`;
    const first = from ? valueOf(from) : field.min;
    // A single value with a step runs on to the maximum: minute `5/20` gives 5, 25 and 45, but
    // plain `5` gives just 5.
    const last = to ? valueOf(to) : from && !step ? first : field.max;
    if (Number.isNaN(first + last)) return `"${item}" is not within ${field.min} to ${field.max}`;
    if (last < first) return `"${item}" runs backwards`;
    for (let value = first; value <= last; value += Number(step ?? 1)) {
      // `5-7` adds 5, 6 and 0, and the set drops a Sunday given twice.
      values.add(field.label === 'day-of-week' ? value % 7 : value);
    }
  }
  // Sorts as numbers, since the default order compares text and would put 10 before 9.
  return [...values].sort((a, b) => a - b);
}

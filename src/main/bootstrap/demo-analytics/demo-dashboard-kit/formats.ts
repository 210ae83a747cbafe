import type { TableColumn, Tone, ValueFormat } from '#shared/dashboards/definition';

export const SAR: ValueFormat = { type: 'compact', prefix: 'SAR ' };
export const SAR_EXACT: ValueFormat = { type: 'currency', currencyCode: 'SAR', decimals: 0 };
export const USD: ValueFormat = { type: 'compact', prefix: '$' };
/** For what is in percent already: 85 is "85.0%". */
export const PCT: ValueFormat = { type: 'percent', decimals: 1 };
export const INT: ValueFormat = { type: 'number', decimals: 0 };
export const DEC1: ValueFormat = { type: 'number', decimals: 1 };
/** A number with its unit, such as " days". */
export const unit = (suffix: string, decimals = 0): ValueFormat => ({
  type: 'number',
  decimals,
  suffix,
});

const SEARCHABLE: readonly TableColumn['type'][] = ['text', 'code', 'status_badge', 'user_avatar'];

/** A column of a table. Those that hold texts can be searched. */
export const col = (
  key: string,
  label: string,
  type: NonNullable<TableColumn['type']> = 'text',
  extra: Partial<TableColumn> = {},
): TableColumn => ({
  key,
  label,
  type,
  sortable: true,
  searchable: SEARCHABLE.includes(type),
  ...extra,
});

/** Shows each value as a badge of that tone. */
export const badges = (
  tones: Readonly<Record<string, Tone | 'neutral'>>,
): NonNullable<TableColumn['badgeMap']> =>
  Object.fromEntries(
    Object.entries(tones).map(([value, variant]) => [value, { label: value, variant }]),
  );

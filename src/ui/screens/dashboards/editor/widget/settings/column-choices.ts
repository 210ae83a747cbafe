import type { TableColumn } from '#shared/dashboards/definition';
import { humanizeFieldName } from '#shared/dashboards/field-name';
import { recordsOf } from '#shared/dashboards/record-value';

/** A column that a table could show. What was set for it stays while it is hidden. */
export interface ColumnChoice extends TableColumn {
  readonly label: string;
  readonly visible: boolean;
}

/** The saved columns in their order, then what else the source has. Without saved ones, all show. */
export function columnChoices(
  keys: readonly string[],
  savedColumns: readonly TableColumn[] | undefined,
): ColumnChoice[] {
  const saved = recordsOf(savedColumns);
  const savedKeys = new Set(saved.map(({ key }) => key));
  return [
    ...saved.map((column) => ({
      ...column,
      label: column.label ?? humanizeFieldName(column.key),
      visible: true,
    })),
    ...[...new Set(keys)]
      .filter((key) => !savedKeys.has(key))
      .map((key) => ({ key, label: humanizeFieldName(key), visible: saved.length === 0 })),
  ];
}

export const tableColumnsOf = (choices: readonly ColumnChoice[]): TableColumn[] =>
  choices.filter(({ visible }) => visible).map(({ visible: _visible, ...column }) => column);

/** The list with an item one place up (-1) or down (1). */
export function moved<Item>(items: readonly Item[], index: number, step: -1 | 1): readonly Item[] {
  const item = items[index];
  const other = items[index + step];
  if (item === undefined || other === undefined) return items;
  return items.with(index, other).with(index + step, item);
}

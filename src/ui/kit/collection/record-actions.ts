import type { ActionMenuItem } from '../menu/menu-entries';

/** What a list lets the user do with its records, by pointer, keyboard and menu alike. */
export interface RecordActions<Item> {
  /** A click, or Enter. */
  open(record: Item): unknown;
  /** What a right click offers. The `keys` of an entry, such as "Delete", do the same at the record. */
  menuItems(record: Item): readonly ActionMenuItem[];
  /** Does an entry of the menu. */
  run(record: Item, action: string): unknown;
  /** Asks, and deletes all that is ticked. */
  removeSelected(): unknown;
  /** Has the code there that opens a record, before the user asks for it. */
  preload?(): unknown;
}

/** Does what the menu of the record has the key for. */
export function runByKey<Item>(
  actions: RecordActions<Item>,
  record: Item,
  event: KeyboardEvent,
): boolean {
  const item = actions
    .menuItems(record)
    .find(({ keys, disabled }) => keys === event.key && !disabled);
  if (item) void actions.run(record, item.id);
  return item !== undefined;
}

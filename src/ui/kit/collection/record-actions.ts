import type { ActionMenuItem } from '../menu/menu-entries';
import type { Collection } from './collection';

/** An entry in the menu of a record. Its `keys`, such as "Delete", do the same at the record. */
export interface RecordAction extends ActionMenuItem {
  run(): unknown;
}

/** What a list lets the user do with its records, by pointer, keyboard and menu alike. */
export interface RecordActions<Item> {
  /** A click, or Enter. */
  open(record: Item): unknown;
  /** What a right click offers. */
  menuItems(record: Item): readonly RecordAction[];
  /** Asks, and deletes all that is ticked. */
  removeSelected(): unknown;
  /** Has the code there that opens a record, before the user asks for it. */
  preload?(): unknown;
}

/** Does what the menu of a record has the key for, and tells whether it has. */
export function runByKey(items: readonly RecordAction[], { key }: KeyboardEvent): boolean {
  const item = items.find(({ keys, disabled }) => keys === key && !disabled);
  void item?.run();
  return item !== undefined;
}

/** Space ticks the record, Mod+A all, Escape none; Delete is for what is ticked. Tells whether it was one of them. */
export function tickByKey<Item>(
  list: Collection<Item>,
  actions: RecordActions<Item>,
  record: Item | undefined,
  { key, ctrlKey, metaKey }: KeyboardEvent,
): boolean {
  const hasTicks = list.selected().length > 0;
  if (key === ' ' && record !== undefined) list.toggle(record);
  else if (key === 'a' && (ctrlKey || metaKey)) list.toggleAll();
  else if (key === 'Escape' && hasTicks) list.clearSelection();
  else if (key === 'Delete' && hasTicks) void actions.removeSelected();
  else return false;
  return true;
}

import { isRecord, type JsonRecord } from '#shared/workflow/json-value';

/** One scope of a render. */
export interface TemplateFrame {
  /** The current item, at the top the root. */
  readonly value: unknown;
  readonly parent?: TemplateFrame;
  readonly root: JsonRecord;
  /** In a loop over objects: whether any of them has the field. */
  readonly hasColumn?: (name: string) => boolean;
}

/** What an object in a loop also tells: its place. */
type Place = (index: number, total: number) => number | boolean;
const PLACE: ReadonlyMap<string, Place> = new Map<string, Place>([
  ['@index', (index) => index],
  ['@indexPlusOne', (index) => index + 1],
  ['@first', (index) => index === 0],
  ['@last', (index, total) => index === total - 1],
  ['@length', (_, total) => total],
  ['@total', (_, total) => total],
  ['index', (index) => index],
  ['indexPlusOne', (index) => index + 1],
]);

/** The scope of one turn of a loop over objects. Most templates read a few fields of each. */
class ItemFrame implements TemplateFrame {
  #value: JsonRecord | undefined;

  constructor(
    readonly item: JsonRecord,
    readonly index: number,
    readonly total: number,
    readonly parent: TemplateFrame,
    readonly root: JsonRecord,
    readonly hasColumn: (name: string) => boolean,
  ) {}

  get value(): JsonRecord {
    if (!this.#value) {
      this.#value = { ...this.item };
      for (const [name, place] of PLACE) this.#value[name] = place(this.index, this.total);
    }
    return this.#value;
  }
}

export function itemFrame(
  items: readonly unknown[],
  index: number,
  parent: TemplateFrame,
  hasColumn: (name: string) => boolean,
): TemplateFrame {
  const item = items[index];
  const { root } = parent;
  return isRecord(item)
    ? new ItemFrame(item, index, items.length, parent, root, hasColumn)
    : { value: item, parent, root };
}

/** Which fields the objects of a list have. Few templates ask. */
export function columnsOf(items: readonly unknown[]): (name: string) => boolean {
  let columns: Set<string> | undefined;
  return (name) => {
    columns ??= new Set(items.flatMap((item) => (isRecord(item) ? Object.keys(item) : [])));
    return columns.has(name);
  };
}

/** Reads a path in the value of a scope, without making that value where its item is enough. */
export function inFrame(
  path: string,
  read: (source: unknown) => unknown,
): (frame: TemplateFrame) => unknown {
  const place = PLACE.get(path);
  const needsValue = path === '' || PLACE.has(path.split('.', 1)[0] ?? '');
  return (frame) => {
    if (!(frame instanceof ItemFrame)) return read(frame.value);
    if (place) return place(frame.index, frame.total);
    return read(needsValue ? frame.value : frame.item);
  };
}

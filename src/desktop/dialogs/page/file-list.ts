import type { FolderEntry } from '../dialog-messages';
import { element, icon } from './element';
import { type SortBy, sorted } from './entry-order';
import { dateText, sizeText, symbolOf } from './file-kinds';
import { createRowsInSight } from './rows-in-sight';
import { createTypeAhead } from './type-ahead';

export interface FileListOptions {
  readonly several: boolean;
  /** Which entries can be chosen; the others only show where one is. */
  isUsable(entry: FolderEntry): boolean;
  onSelect(entries: readonly FolderEntry[]): void;
  /** The user opens one entry, or accepts the selection. */
  onOpen(entry: FolderEntry): void;
}

/** The entries of a folder, to walk through and select with keys or mouse. */
export function createFileList(options: FileListOptions) {
  let all: FolderEntry[] = [];
  let shown: FolderEntry[] = [];
  let matches = (_entry: FolderEntry): boolean => true;
  let order: { by: SortBy; isReversed: boolean } = { by: 'name', isReversed: false };
  let selected = new Set<string>();
  /** The row that the keyboard is at, and the one from which a range extends. */
  let active = -1;
  let anchor = -1;
  /** The name to select as soon as it is there. */
  let awaited: string | undefined;
  /** How many entries the list had when it was last sorted. */
  let sortedCount = 0;

  const list = element('div', {
    className: 'list',
    role: 'listbox',
    tabIndex: 0,
    ariaLabel: 'Files',
    ariaMultiSelectable: String(options.several),
  });
  const rows = createRowsInSight(list, createRow, updateRow);
  const findTyped = createTypeAhead();

  function createRow(index: number): HTMLElement {
    const entry = shown[index];
    if (!entry) return element('div');
    const name = element('span', { className: 'name' }, entry.name);
    name.onmouseenter = () => {
      if (name.scrollWidth > name.clientWidth) name.title = entry.name;
    };
    return element(
      'div',
      {
        id: `row-${index}`,
        className: entry.isFolder ? 'row folder' : 'row',
        role: 'option',
        ariaDisabled: String(!options.isUsable(entry)),
        ariaPosInSet: String(index + 1),
        ariaSetSize: String(shown.length),
      },
      icon(symbolOf(entry)),
      name,
      element('span', { className: 'modified' }, entry.modified ? dateText(entry.modified) : ''),
      element('span', { className: 'size' }, entry.isFolder ? '' : sizeText(entry.bytes)),
    );
  }

  function updateRow(row: HTMLElement, index: number): void {
    row.ariaSelected = String(selected.has(shown[index]?.name ?? ''));
    row.classList.toggle('active', index === active);
  }

  /** Filters and sorts again; the keyboard stays at its file. */
  function refresh(): void {
    const name = awaited ?? shown[active]?.name;
    sortedCount = all.length;
    shown = sorted(all.filter(matches), order.by, order.isReversed);
    active = anchor = shown.findIndex((entry) => entry.name === name);
    rows.reset(shown.length);
    if (active >= 0 && awaited !== undefined) {
      awaited = undefined;
      moveTo(active);
    }
    rows.draw();
  }

  function select(entries: readonly FolderEntry[]): void {
    const usable = entries.filter(options.isUsable);
    selected = new Set(usable.map(({ name }) => name));
    list.setAttribute('aria-activedescendant', active < 0 ? '' : `row-${active}`);
    options.onSelect(usable);
    rows.draw();
  }

  /** Several can only be files. */
  const selectFiles = (entries: readonly FolderEntry[]) =>
    select(entries.filter(({ isFolder }) => !isFolder));

  /** Moves the keyboard to a row and selects it, or all from the anchor to it. */
  function moveTo(index: number, isRange = false): void {
    active = Math.min(Math.max(index, 0), shown.length - 1);
    if (active < 0) return;
    rows.reveal(active);
    if (!isRange || !options.several || anchor < 0) {
      anchor = active;
      select(shown.slice(active, active + 1));
    } else {
      selectFiles(shown.slice(Math.min(anchor, active), Math.max(anchor, active) + 1));
    }
  }

  function toggle(index: number): void {
    const name = shown[index]?.name ?? '';
    const names = new Set(selected);
    if (!names.delete(name)) names.add(name);
    active = anchor = index;
    selectFiles(shown.filter((entry) => names.has(entry.name)));
  }

  function open(): void {
    const entry = shown[active];
    if (entry && options.isUsable(entry)) options.onOpen(entry);
  }

  const steps: Record<string, () => number> = {
    ArrowDown: () => active + 1,
    ArrowUp: () => (active < 0 ? shown.length : active) - 1,
    PageDown: () => active + rows.perPage(),
    PageUp: () => active - rows.perPage(),
    Home: () => 0,
    End: () => shown.length - 1,
  };

  /** Whether the list had a use for the key. */
  function press({ key, shiftKey, ctrlKey, metaKey, altKey }: KeyboardEvent): boolean {
    const step = steps[key];
    if (altKey) return false;
    if (ctrlKey || metaKey) {
      if (key !== 'a' || !options.several) return false;
      selectFiles(shown);
    } else if (step) moveTo(step(), shiftKey);
    else if (key === 'Enter') open();
    else if (key === 'ArrowRight') {
      if (shown[active]?.isFolder) open();
    } else {
      const found = findTyped(key, shown, active);
      if (found === undefined) return false;
      if (found >= 0) moveTo(found);
    }
    return true;
  }

  list.addEventListener('keydown', (event) => {
    if (!press(event)) return;
    event.preventDefault();
    event.stopPropagation();
  });
  list.addEventListener('mousedown', (event) => {
    const index = rows.indexAt(event);
    if (event.button !== 0 || event.offsetX > list.clientWidth) return;
    if (index >= shown.length) select([]);
    else if ((event.ctrlKey || event.metaKey) && options.several) toggle(index);
    else moveTo(index, event.shiftKey);
  });
  list.addEventListener('dblclick', (event) => {
    if (rows.indexAt(event) === active) open();
  });

  return {
    element: list,
    /** Empties the list for another folder, in which one entry may be selected from the start. */
    clear(nameToSelect?: string): void {
      all = [];
      shown = [];
      awaited = nameToSelect;
      list.scrollTop = 0;
      refresh();
      select([]);
    },
    /** Sorting again for each part of a large folder would take longer than reading it. */
    add(entries: readonly FolderEntry[], isComplete: boolean): void {
      all.push(...entries);
      if (isComplete || all.length >= 2 * sortedCount) refresh();
    },
    filter(by: (entry: FolderEntry) => boolean): void {
      matches = by;
      refresh();
    },
    /** Sorts by a column, or the other way round when it is sorted by it already. */
    sort(by: SortBy): { isReversed: boolean } {
      order = { by, isReversed: order.by === by && !order.isReversed };
      refresh();
      return order;
    },
    isEmpty: () => shown.length === 0,
    focus: () => list.focus(),
  };
}

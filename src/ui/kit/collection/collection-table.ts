import { NgTemplateOutlet } from '@angular/common';
import {
  Component,
  type TemplateRef,
  booleanAttribute,
  computed,
  input,
  linkedSignal,
  viewChild,
} from '@angular/core';

import { IconButtonComponent } from '../icon/icon-button';
import { ListRowsDirective } from '../list/list-rows';
import { VirtualListComponent } from '../list/virtual-list';
import { ContextMenuComponent } from '../menu/context-menu';
import type { Collection } from './collection';
import { type RecordActions, runByKey, tickByKey } from './record-actions';
import type { ColumnDirective, ColumnRoom } from './templates';

/** In rem. Large targets need more. */
const ROW_HEIGHT = 2.25;
const LARGE_ROW_HEIGHT = 2.875;

/** From the least room to the most. */
const ROOMS: readonly ColumnRoom[] = ['any', 'small', 'medium', 'large', 'huge'];

/** One page of records as rows. The keys act on the row that they have walked to. */
@Component({
  selector: 'qx-collection-table',
  imports: [
    ContextMenuComponent,
    IconButtonComponent,
    ListRowsDirective,
    NgTemplateOutlet,
    VirtualListComponent,
  ],
  host: { '[style]': 'tracks()' },
  templateUrl: './collection-table.html',
  styleUrl: './collection-table.css',
})
export class CollectionTableComponent<Item> {
  readonly list = input.required<Collection<Item>>();
  readonly actions = input.required<RecordActions<Item>>();
  readonly columns = input.required<readonly ColumnDirective<Item>[]>();
  readonly label = input.required<string>();
  /** Each row ends with a button for its menu. */
  readonly menuButtons = input(false, { transform: booleanAttribute });
  /** Stands in place of the column heads while something is ticked. */
  readonly selectionBar = input<TemplateRef<unknown>>();

  private readonly rows = viewChild.required<VirtualListComponent<Item>>('rows');
  private readonly menu = viewChild.required(ContextMenuComponent);

  /** The theme writes its font size there. To ask for the computed one would lay the page out. */
  protected readonly rowHeight =
    (document.body.classList.contains('qx-a11y-large-targets') ? LARGE_ROW_HEIGHT : ROW_HEIGHT) *
    Number.parseFloat(document.documentElement.style.fontSize || '16');
  /** Where the keyboard is. When that record goes, its neighbour takes its place. */
  protected readonly active = linkedSignal<readonly Item[], string | undefined>({
    source: () => this.list().pages.shown(),
    computation: (records, previous) => {
      const former = previous?.source.map(this.list().options.identify) ?? [];
      const at = former.indexOf(previous?.value ?? '');
      if (at === -1) return undefined;
      const ids = new Set(records.map(this.list().options.identify));
      return [former[at], former[at + 1], former[at - 1]].find((id) => id && ids.has(id));
    },
  });
  private readonly activeRecord = computed(() => {
    const { identify } = this.list().options;
    return this.list()
      .pages.shown()
      .find((record) => identify(record) === this.active());
  });
  protected readonly menuItems = computed(() => {
    const record = this.activeRecord();
    return record === undefined ? [] : this.actions().menuItems(record);
  });
  /** The widths of the columns that there is room for: "--any", "--small" and so on. */
  protected readonly tracks = computed(() =>
    Object.fromEntries(
      ROOMS.map((room, index) => {
        const ticks = this.list().options.withoutTicks ? '1rem' : '2.75rem';
        const shown = this.columns().filter((column) => ROOMS.indexOf(column.room()) <= index);
        const widths = shown.map((column) => column.width());
        return [`--${room}`, [ticks, ...widths, this.menuButtons() ? '2.75rem' : ''].join(' ')];
      }),
    ),
  );

  focus(): void {
    this.rows().focus();
  }

  /** Goes to a record of this page, which Enter then opens. */
  show(id: string): void {
    this.rows().show(id);
  }

  protected goTo(id: string | undefined): void {
    this.active.set(id);
    this.list().place.set(id);
  }

  /** The keys go on from the row that was ticked. */
  protected tick(record: Item): void {
    this.list().toggle(record);
    this.show(this.list().options.identify(record));
  }

  protected openMenu(record: Item, button: HTMLElement): void {
    this.goTo(this.list().options.identify(record));
    this.menu().openAt(button);
  }

  protected onMenu(action: string): void {
    void this.menuItems()
      .find(({ id }) => id === action)
      ?.run();
  }

  protected onKey(event: KeyboardEvent): void {
    if (event.target !== this.rows().element || event.defaultPrevented) return;
    const isDone =
      tickByKey(this.list(), this.actions(), this.activeRecord(), event) ||
      runByKey(this.menuItems(), event);
    if (!isDone) return;
    event.preventDefault();
    event.stopPropagation();
  }
}

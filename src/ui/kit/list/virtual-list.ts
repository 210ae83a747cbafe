import { NgTemplateOutlet } from '@angular/common';
import {
  Component,
  DestroyRef,
  type ElementRef,
  afterNextRender,
  afterRenderEffect,
  computed,
  contentChild,
  inject,
  input,
  linkedSignal,
  model,
  output,
  signal,
  untracked,
  viewChild,
} from '@angular/core';

import { IconComponent } from '../icon/icon';
import type { MenuPoint } from '../menu/context-menu';
import { drawInParts } from './draw-in-parts';
import { rowsMoved } from './kept-place';
import { ListRowsDirective } from './list-rows';

/** Rows that are drawn beyond each end of the view, so that scrolling never shows a gap. */
const SPARE = 8;

/** How many rows a new list draws at once. */
const AT_ONCE = 6;

let instances = 0;

/**
 * A list of any length, of which only the rows in view exist. All rows are equally high.
 *
 * - Arrows, Page Up and Down, Home and End walk through it, Enter opens.
 * - What arrives above the rows in view does not move them; a button tells how much it is.
 */
@Component({
  selector: 'qx-virtual-list',
  imports: [IconComponent, NgTemplateOutlet],
  templateUrl: './virtual-list.html',
  styleUrl: './virtual-list.css',
})
export class VirtualListComponent<Item> {
  readonly label = input.required<string>();
  /** In pixels. */
  readonly rowHeight = input.required<number>();
  /** What tells one item from all others. */
  readonly identify = input.required<(item: Item) => string>();
  /** The identity of the row that the keyboard is at. */
  readonly active = model<string>();
  /** A click, or Enter. */
  readonly open = output<Item>();
  /** A right click, or the menu key. */
  readonly menu = output<{ readonly item: Item; readonly at: MenuPoint }>();

  protected readonly rows = contentChild.required<ListRowsDirective<Item>>(ListRowsDirective);
  private readonly frame = viewChild.required<ElementRef<HTMLElement>>('frame');
  private readonly height = signal(0);
  /** Where the frame was last. To ask it would lay the page out. */
  private scrolled = 0;
  /** Grows until all rows in view are there, once. */
  private readonly drawnCount = drawInParts(AT_ONCE, (count) => {
    const { isWhole, items } = this.view();
    return isWhole || items.length < count;
  });
  protected readonly id = `qx-list-${++instances}`;

  protected readonly items = computed(() => this.rows().items());
  /** Follows the rows in view when others come or go above them. */
  private readonly top = linkedSignal<readonly Item[], number>({
    source: this.items,
    computation: (items, previous) => {
      if (!previous?.value) return 0;
      const rowHeight = untracked(this.rowHeight);
      const first = Math.floor(previous.value / rowHeight);
      const moved = rowsMoved(previous.source, items, first, untracked(this.identify));
      return moved === undefined ? 0 : Math.max(0, previous.value + moved * rowHeight);
    },
  });
  /** The newest item that the reader has seen. */
  private readonly seen = linkedSignal<readonly Item[], Item | undefined>({
    source: this.items,
    computation: (items, previous) =>
      untracked(this.top) > 0 && previous?.value !== undefined ? previous.value : items[0],
  });

  protected readonly view = computed(() => {
    const first = Math.max(0, Math.floor(this.top() / this.rowHeight()) - SPARE);
    const count = Math.ceil(this.height() / this.rowHeight()) + 2 * SPARE;
    const drawn = Math.min(count, this.drawnCount());
    return { first, isWhole: drawn === count, items: this.items().slice(first, first + drawn) };
  });
  private readonly activeIndex = computed(() => {
    const active = this.active();
    return active === undefined
      ? -1
      : this.items().findIndex((item) => this.identify()(item) === active);
  });
  protected readonly activeId = computed(() =>
    this.activeIndex() === -1 ? null : `${this.id}-${this.activeIndex()}`,
  );
  protected readonly arrived = computed(() => {
    const seen = this.seen();
    if (this.top() === 0 || seen === undefined) return 0;
    return Math.max(0, this.items().indexOf(seen));
  });

  constructor() {
    const destroyed = inject(DestroyRef);
    afterNextRender(() => {
      const element = this.frame().nativeElement;
      const observer = new ResizeObserver(() => this.height.set(element.clientHeight));
      observer.observe(element);
      destroyed.onDestroy(() => observer.disconnect());
    });
    afterRenderEffect(() => {
      this.items();
      const top = untracked(this.top);
      if (Math.abs(this.scrolled - top) < 1) return;
      this.frame().nativeElement.scrollTop = top;
      this.scrolled = top;
    });
  }

  /** The keys go on from the row where the user was, or from the first one if that is out of sight. */
  focus(): void {
    const start = this.activeIndex() * this.rowHeight();
    const isInView =
      start > this.top() - this.rowHeight() && start < this.top() + Math.max(1, this.height());
    if (!isInView) this.goTo(Math.ceil(this.top() / this.rowHeight()));
    this.takeFocus();
  }

  /** Goes to an item, and brings it into view. */
  show(id: string): void {
    this.reveal(id);
    this.takeFocus();
  }

  /** Does the same for somebody who works elsewhere. */
  reveal(id: string): void {
    this.height.set(this.element.clientHeight);
    this.goTo(this.items().findIndex((item) => this.identify()(item) === id));
  }

  /** The element that has the focus: the owner of menus. */
  get element(): HTMLElement {
    return this.frame().nativeElement;
  }

  scrollToTop(): void {
    this.frame().nativeElement.scrollTop = 0;
    this.takeFocus();
  }

  private takeFocus(): void {
    this.element.focus({ preventScroll: true });
  }

  protected onScroll(): void {
    this.scrolled = this.frame().nativeElement.scrollTop;
    this.top.set(this.scrolled);
    this.drawnCount.set(Infinity);
    if (this.top() === 0) this.seen.set(this.items()[0]);
  }

  protected onClick(event: Event, item: Item): void {
    if (!getSelection()?.isCollapsed) return;
    this.active.set(this.identify()(item));
    // Whoever marks text, or uses a button in the row, opens nothing.
    const isControl = event.target instanceof Element && event.target.closest('button, a');
    if (!isControl) this.open.emit(item);
  }

  protected onKey(event: KeyboardEvent): void {
    if (event.target !== event.currentTarget || event.ctrlKey || event.metaKey || event.altKey) {
      return;
    }
    const page = Math.max(1, Math.floor(this.height() / this.rowHeight()) - 1);
    const last = this.items().length - 1;
    const here = this.activeIndex();
    const inView = Math.ceil(this.top() / this.rowHeight());
    const ways: Readonly<Record<string, number>> = {
      ArrowDown: here === -1 ? inView : here + 1,
      ArrowUp: here === -1 ? inView : here - 1,
      PageDown: Math.max(here, inView) + page,
      PageUp: (here === -1 ? inView : here) - page,
      Home: 0,
      End: last,
    };
    const item = this.items()[here];
    const target = ways[event.key];
    if (target !== undefined) this.goTo(Math.min(last, Math.max(0, target)));
    else if (event.key === 'Enter' && item !== undefined) this.open.emit(item);
    else return;
    event.preventDefault();
  }

  protected onMenu(event: MouseEvent): void {
    const row = event.target instanceof Element ? event.target.closest('[role=row]') : null;
    const index = row ? Number(row.ariaRowIndex) - 1 : this.activeIndex();
    const item = this.items()[index];
    if (item === undefined) return;
    event.preventDefault();
    this.active.set(this.identify()(item));
    this.menu.emit({ item, at: row ? { x: event.clientX, y: event.clientY } : this.below(index) });
  }

  /** Where the menu key opens a menu: at the row, wherever the pointer is. */
  private below(index: number): MenuPoint {
    const { left, top } = this.element.getBoundingClientRect();
    return { x: left + 24, y: top + (index + 1) * this.rowHeight() - this.top() };
  }

  private goTo(index: number): void {
    const item = this.items()[index];
    if (item === undefined) return;
    this.active.set(this.identify()(item));
    const start = index * this.rowHeight();
    const end = start + this.rowHeight() - this.height();
    if (this.top() > start) this.element.scrollTop = start;
    else if (this.top() < end) this.element.scrollTop = end;
  }
}

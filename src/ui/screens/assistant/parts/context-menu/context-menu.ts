/*
 * Lets the user pick an item on two levels in a floating panel. The state is a few signals: the
 * open category, where undefined means the list of categories, the search text and the number of
 * items that may be drawn. What is drawn is computed from these and the inputs, so the methods
 * only set signals, emit and move the focus. Changing the level goes through show(), which also
 * resets search and paging. A choice is emitted and not kept; the label of the button follows from
 * `selection`.
 */
import {
  Component,
  type ElementRef,
  Injector,
  afterNextRender,
  booleanAttribute,
  computed,
  inject,
  input,
  output,
  signal,
  viewChild,
} from '@angular/core';

import { IconComponent } from '../../../../kit/icon/icon';
import { IconButtonComponent } from '../../../../kit/icon/icon-button';
import type { IconName } from '../../../../kit/icon/icons';
import { nextInTurn } from '../../../../kit/menu/arrow-keys';
import { FloatingPanelDirective } from '../../../../kit/menu/floating-panel';
import { type PanelPlace, positionsAt } from '../../../../kit/menu/panel-place';
import { SearchFieldComponent } from '../../../../kit/small/search-field';

const PAGE_SIZE = 25;

export interface ContextMenuItem {
  /** Unique in its category. */
  readonly id: string;
  readonly label: string;
  readonly sublabel?: string;
  readonly icon?: IconName;
  /** Stays in the list whatever is searched. */
  readonly pinned?: boolean;
  /** Stands out from the others. */
  readonly featured?: boolean;
}

export interface ContextMenuCategory {
  readonly id: string;
  readonly label: string;
  readonly icon: IconName;
  readonly description?: string;
  readonly searchPlaceholder?: string;
  /** Why there is nothing to choose, and what to do about it. */
  readonly emptyText?: string;
  readonly items: readonly ContextMenuItem[];
}

export interface ContextMenuSelection {
  readonly categoryId: string;
  readonly itemId: string;
}

/**
 * Chooses what the next messages are about: first a category, then one of its items. The choice
 * belongs to the owner, who hands it back in `selection`.
 */
@Component({
  selector: 'qx-context-menu',
  imports: [FloatingPanelDirective, IconButtonComponent, IconComponent, SearchFieldComponent],
  templateUrl: './context-menu.html',
  styleUrl: './context-menu.css',
})
export class ContextMenuComponent {
  readonly categories = input<readonly ContextMenuCategory[]>([]);
  readonly selection = input<ContextMenuSelection | null>();
  /** The menu can't be opened. One that is open stays. */
  readonly disabled = input(false, { transform: booleanAttribute });
  readonly triggerLabel = input('Add context');
  readonly triggerIcon = input<IconName>('bolt');

  readonly selectionChange = output<ContextMenuSelection>();
  readonly cleared = output();

  private readonly injector = inject(Injector);
  private readonly panel = viewChild.required(FloatingPanelDirective);
  private readonly search = viewChild(SearchFieldComponent);
  private readonly trigger = viewChild.required<ElementRef<HTMLElement>>('trigger');

  protected readonly open = computed(() => this.panel().isOpen());
  private readonly activeCategoryId = signal<string | undefined>(undefined);
  protected readonly query = signal('');
  private readonly shown = signal(PAGE_SIZE);

  protected readonly activeCategory = computed(() => this.categoryOf(this.activeCategoryId()));
  /**
   * Looks for the trimmed text in label and sublabel, without regard to case. A pinned item passes
   * before its lines are compared, and a missing sublabel simply doesn't match.
   */
  private readonly matchingItems = computed(() => {
    const items = this.activeCategory()?.items ?? [];
    const text = this.query().trim().toLowerCase();
    if (!text) return items;
    return items.filter(({ label, sublabel, pinned }) =>
      [label, sublabel].some((line) => pinned || line?.toLowerCase().includes(text)),
    );
  });
  protected readonly visibleItems = computed(() => this.matchingItems().slice(0, this.shown()));
  /**
   * With 61 matches this is 36 at first, then 11. At a limit of 75 the difference would be -14,
   * hence the floor of 0.
   */
  protected readonly hiddenCount = computed(() =>
    Math.max(this.matchingItems().length - this.shown(), 0),
  );
  /**
   * A category that has items can only look empty because of the search, so the search text is
   * named. Otherwise the category's own explanation is used, or a general one.
   */
  protected readonly nothing = computed(() =>
    this.activeCategory()?.items.length
      ? `Nothing is called “${this.query().trim()}”.`
      : (this.activeCategory()?.emptyText ?? 'There is nothing to choose yet.'),
  );

  private readonly selectedCategory = computed(() => this.categoryOf(this.selection()?.categoryId));
  /**
   * Undefined when nothing is selected, and also when the category or the item is no longer in
   * `categories`.
   */
  protected readonly selectedLabel = computed(
    () => this.selectedCategory()?.items.find(({ id }) => id === this.selection()?.itemId)?.label,
  );
  protected readonly selectedIcon = computed(
    () => this.selectedCategory()?.icon ?? this.triggerIcon(),
  );

  protected readonly place = (): PanelPlace => ({
    positions: positionsAt(6, ['above-start', 'above-end', 'below-start']),
  });

  protected isSelected(categoryId: string, itemId: string): boolean {
    const selection = this.selection();
    return selection?.categoryId === categoryId && selection.itemId === itemId;
  }

  /**
   * Closing is tried before `disabled` is looked at, so a menu that was disabled while open can
   * still be closed. The level is reset before opening, so it starts with the categories and an
   * empty search each time.
   */
  protected toggle(): void {
    if (this.open()) return this.panel().close();
    if (this.disabled()) return;
    this.show(undefined);
    this.panel().open();
    this.entries()[0]?.focus();
  }

  protected openCategory(id: string): void {
    this.show(id);
    // The search field may not exist until the new level is drawn, so the focus has to wait.
    this.afterDrawing(() => this.search()?.focus());
  }

  protected back(): void {
    // Read before show() clears the active category. The position then leads the focus back to the
    // category the user came from; if that one is gone, the index is -1 and nothing is focused.
    const left = this.categories().findIndex(({ id }) => id === this.activeCategoryId());
    this.show(undefined);
    this.afterDrawing(() => this.entries()[left]?.focus());
  }

  protected find(query: string): void {
    this.query.set(query);
    // A new search starts with one page again, however many pages the last list had grown to.
    this.shown.set(PAGE_SIZE);
  }

  protected showMore(): void {
    // The old limit is also the index of the first new entry: going from 25 to 50, the focus lands
    // on index 25, the 26th item. This relies on the items being the first entries in the panel.
    const next = this.shown();
    this.shown.set(next + PAGE_SIZE);
    this.afterDrawing(() => this.entries()[next]?.focus());
  }

  /**
   * Only reports the choice. The owner has to set `selection` before it shows on the button.
   */
  protected choose({ id }: ContextMenuItem): void {
    const categoryId = this.activeCategoryId();
    if (categoryId !== undefined) this.selectionChange.emit({ categoryId, itemId: id });
    this.panel().close();
  }

  /**
   * Doesn't ask for `disabled`, so a choice can be taken away even while the menu can't be opened.
   */
  protected clear(): void {
    this.cleared.emit();
    this.panel().close();
    // The button goes with the selection.
    this.trigger().nativeElement.focus();
  }

  /** The arrow keys walk from the search through the entries. Enter takes the first that was found. */
  protected onKey(event: KeyboardEvent): void {
    const entries = this.entries();
    // Undefined while the focus is in the search field, as that is not an entry.
    const current = entries.find((entry) => entry === document.activeElement);
    if (event.key === 'ArrowDown' || event.key === 'ArrowUp') {
      event.preventDefault();
      // Up from the first entry returns to the search field; on a level without one, nextInTurn
      // decides as for the other entries.
      const leavesList = event.key === 'ArrowUp' && current !== undefined && current === entries[0];
      if (leavesList && this.search()) this.search()?.focus();
      else nextInTurn(entries, current, event.key === 'ArrowDown' ? 1 : -1)?.focus();
    } else if (event.key === 'Enter' && event.target instanceof HTMLInputElement) {
      event.preventDefault();
      const [first] = this.visibleItems();
      // Enter during composition, as with Japanese input, confirms the text being typed and must
      // not choose an item.
      if (first && !event.isComposing) this.choose(first);
    }
  }

  private show(categoryId: string | undefined): void {
    this.activeCategoryId.set(categoryId);
    this.find('');
  }

  /**
   * Read from the panel afresh at each call, in document order, as the entries change with level,
   * search and paging. Empty while the panel has no element.
   */
  private entries(): HTMLElement[] {
    return [...(this.panel().element?.querySelectorAll<HTMLElement>('.qx-popover-item') ?? [])];
  }

  private categoryOf(id: string | undefined): ContextMenuCategory | undefined {
    return this.categories().find((category) => category.id === id);
  }

  /**
   * These calls come from event handlers, outside an injection context, so afterNextRender needs
   * the injector passed to it.
   */
  private afterDrawing(act: () => void): void {
    afterNextRender(act, { injector: this.injector });
  }
}

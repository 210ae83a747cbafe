/*
 * Draws the shown page of a collection as a grid of focusable cards, each rendered from a template
 * that the caller passes in. Cards appear in portions: a count grows until it covers the page, and
 * the drawn records are the front of the page up to that count. Clicks and keys on a card end in
 * the caller's actions, directly or through the menu items of that record. One context menu serves
 * all cards, so its owner and its record are set anew before it opens.
 */
import { NgTemplateOutlet } from '@angular/common';
import {
  Component,
  ElementRef,
  Injector,
  afterNextRender,
  booleanAttribute,
  computed,
  inject,
  input,
  signal,
  viewChild,
} from '@angular/core';

import { IconButtonComponent } from '../icon/icon-button';
import { isEditableTarget } from '../keyboard/undo-redo';
import { CardsDirective } from '../list/cards';
import { drawInParts } from '../list/draw-in-parts';
import { ContextMenuComponent, type MenuPoint } from '../menu/context-menu';
import type { Collection } from './collection';
import { type RecordActions, runByKey, tickByKey } from './record-actions';
import type { CardDirective } from './templates';

/** How many cards are drawn at once. */
const AT_ONCE = 6;

/** One page of records as cards. The arrow keys walk through them, Enter opens one. */
@Component({
  selector: 'qx-collection-cards',
  imports: [CardsDirective, ContextMenuComponent, IconButtonComponent, NgTemplateOutlet],
  template: `
    <ul qxCards [attr.aria-label]="label()" (menu)="openMenu($event.card, $event.at)">
      @for (record of drawn(); track list().options.identify(record)) {
        <li>
          <div
            #group
            role="group"
            tabindex="0"
            [attr.aria-label]="list().options.nameOf(record)"
            (click)="onClick($event, record)"
            (keydown)="onKey($event, record)"
            (focusin)="list().place.set(list().options.identify(record))"
            (pointerenter)="actions().preload?.()"
          >
            <ng-container
              [ngTemplateOutlet]="card().template"
              [ngTemplateOutletContext]="{ $implicit: record }"
            />
            <button
              #more
              qxIconButton="more-vertical"
              tabindex="-1"
              aria-haspopup="menu"
              [size]="16"
              [label]="'Actions for ' + list().options.nameOf(record)"
              (click)="openMenu(group, more.element)"
            ></button>
          </div>
        </li>
      }
    </ul>
    <qx-context-menu
      [label]="'Actions for this ' + list().options.noun"
      [owner]="owner()"
      [items]="menuItems()"
      (select)="onMenu($event)"
    />
  `,
  styles: `
    ul {
      display: grid;
      grid-template-columns: repeat(auto-fill, minmax(min(var(--qx-card-width, 23rem), 100%), 1fr));
      gap: var(--qx-space-3);
    }

    /* In the lower corner, which cards leave free for it, in line with what stands beside it. */
    [qxIconButton] {
      position: absolute;
      right: var(--qx-space-2);
      bottom: var(--card-menu-bottom, var(--qx-space-2));
    }

    /* Nobody waits for the layout of cards that are out of sight. Their focus ring is never cut. */
    li {
      content-visibility: auto;
      contain-intrinsic-size: auto 12rem;
      overflow-clip-margin: 0.5rem;
    }

    li,
    [role='group'] {
      position: relative;
      display: grid;
      grid-template-columns: minmax(0, 1fr);
      min-width: 0;
      border-radius: var(--qx-radius-large);
    }
  `,
})
export class CollectionCardsComponent<Item> {
  readonly list = input.required<Collection<Item>>();
  readonly actions = input.required<RecordActions<Item>>();
  readonly card = input.required<CardDirective<Item>>();
  readonly label = input.required<string>();
  /** The cards have a box to tick, and the keys for it work. */
  readonly ticks = input(false, { transform: booleanAttribute });

  private readonly injector = inject(Injector);
  private readonly cards = viewChild.required(CardsDirective);
  private readonly menu = viewChild.required(ContextMenuComponent);

  /**
   * The callback holds true as soon as the count covers the page. It reads the page at each call,
   * so a page of another length is measured by its own records.
   */
  private readonly drawnCount = drawInParts(
    AT_ONCE,
    (count) => count >= this.list().pages.shown().length,
  );
  /**
   * Always a front part of the page, so a card's position among the drawn ones is also its
   * position on the page. Both show and openMenu rely on this. A count beyond the end simply gives
   * the whole page.
   */
  protected readonly drawn = computed(() => this.list().pages.shown().slice(0, this.drawnCount()));

  /**
   * Starts as the host element, because no card has asked for the menu yet.
   */
  protected readonly owner = signal(inject<ElementRef<HTMLElement>>(ElementRef).nativeElement);
  private readonly menuRecord = signal<Item | undefined>(undefined);
  /**
   * Empty until a card has opened the menu, and also when that card had no record.
   */
  protected readonly menuItems = computed(() => {
    const record = this.menuRecord();
    return record === undefined ? [] : this.actions().menuItems(record);
  });

  focus(): void {
    this.cards().focus();
  }

  /**
   * Focuses the card of a record on this page. With 6 cards drawn, index 4 gets the focus at once,
   * while index 9 first raises the count to 10. An id that is not on the page gives -1, which
   * takes the short way and finds no card, so nothing happens.
   */
  show(id: string): void {
    const { options, pages } = this.list();
    const index = pages.shown().findIndex((record) => options.identify(record) === id);
    const focus = () => this.cards().cards()[index]?.focus();
    if (index < this.drawnCount()) {
      focus();
      return;
    }
    // An index is one less than the count needed to include it. The new card has no element until
    // Angular has rendered, so the focus has to wait. The injector is passed because this runs
    // outside an injection context.
    this.drawnCount.set(index + 1);
    afterNextRender(focus, { injector: this.injector });
  }

  /** All of a card opens its record, except for its controls and what somebody marks to copy it. */
  protected onClick({ target }: Event, record: Item): void {
    // Dragging over text to select it also ends in a click, which must not open the record.
    const isMarking = getSelection()?.isCollapsed === false;
    if (!isMarking && !isEditableTarget(target)) void this.actions().open(record);
  }

  protected onKey(event: KeyboardEvent, record: Item): void {
    // Keys bubble up from the buttons inside a card. Without this check, Enter on the menu button
    // would open the record as well.
    if (event.target !== event.currentTarget) return;
    const actions = this.actions();
    if (event.key === 'Enter') void actions.open(record);
    else {
      // Ticking is tried first, and only where it is switched on; a key that it has used never
      // reaches the menu items. A key that neither uses keeps its normal effect in the browser,
      // since the method returns before preventDefault.
      const isDone =
        (this.ticks() && tickByKey(this.list(), actions, record, event)) ||
        runByKey(actions.menuItems(record), event);
      if (!isDone) return;
    }
    event.preventDefault();
  }

  /**
   * Owner and record come before openAt, so that the menu opens with the items of this card and
   * not those of the former one.
   */
  protected openMenu(card: HTMLElement, at: MenuPoint | HTMLElement): void {
    this.owner.set(card);
    this.menuRecord.set(this.list().pages.shown()[this.cards().cards().indexOf(card)]);
    this.menu().openAt(at);
  }

  protected onMenu(action: string): void {
    void this.menuItems()
      .find(({ id }) => id === action)
      ?.run();
  }
}

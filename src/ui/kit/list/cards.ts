import { DestroyRef, Directive, ElementRef, inject, input, output } from '@angular/core';

import type { MenuPoint } from '../menu/context-menu';

/**
 * A list of cards: `<ul qxCards><li><my-card tabindex="0" />`. The arrow keys walk through them as they
 * lie. When the card with the focus goes, the next one has it; when a button in a card goes, the card.
 *
 * Where cards stand in several groups, `stops` is the selector that finds them all.
 *
 * Tab stops once: at the card where the user was last, and at what only that card has.
 */
@Directive({
  selector: 'ul[qxCards], [qxCards][stops]',
  exportAs: 'qxCards',
  host: {
    '(keydown)': 'onKey($event)',
    '(focusin)': 'onFocus($event)',
    '(focusout)': 'onBlur()',
    '(contextmenu)': 'onMenu($event)',
  },
})
export class CardsDirective {
  readonly stops = input(':scope > li > :first-child');
  /** A right click on a card, or the menu key. */
  readonly menu = output<{ readonly card: HTMLElement; readonly at: MenuPoint }>();

  private readonly list = inject<ElementRef<HTMLElement>>(ElementRef).nativeElement;
  /** Where the user was at last. */
  private last = -1;
  /** What has the focus, or had it when it was removed. */
  private focused: EventTarget | null = null;
  /** Controls that Tab passes over until the user is at their card. */
  private readonly passed = new WeakSet<HTMLElement>();
  /** Cards whose controls have not changed since they were last looked through. */
  private readonly placed = new WeakSet<HTMLElement>();
  private stop: HTMLElement | undefined;

  constructor() {
    const observer = new MutationObserver((changes) => {
      for (const { target } of changes) this.forgetPlaced(target);
      this.placeTabStop();
      if (this.isFocusLost() || changes.some(({ target }) => target === this.list)) {
        this.keepFocus();
      }
    });
    observer.observe(this.list, { childList: true, subtree: true });
    inject(DestroyRef).onDestroy(() => observer.disconnect());
  }

  cards(): HTMLElement[] {
    return [...this.list.querySelectorAll<HTMLElement>(this.stops())];
  }

  focus(): void {
    this.cards()[0]?.focus();
  }

  protected onFocus({ target }: Event): void {
    this.focused = target;
    const at = this.cards().findIndex((card) => card.contains(document.activeElement));
    if (at === this.last) return;
    this.last = at;
    this.placeTabStop();
  }

  /** Whoever leaves for elsewhere is not brought back. */
  protected onBlur(): void {
    queueMicrotask(() => {
      if (!this.isFocusLost() && !this.list.contains(document.activeElement)) this.focused = null;
    });
  }

  protected onKey(event: KeyboardEvent): void {
    const cards = this.cards();
    const at = cards.findIndex((card) => card === event.target);
    if (at === -1 || event.ctrlKey || event.metaKey || event.altKey) return;
    const left = cards[at]?.getBoundingClientRect().left;
    const isBelow = (card: HTMLElement) => card.getBoundingClientRect().left === left;
    const ways: Readonly<Record<string, () => HTMLElement | undefined>> = {
      ArrowRight: () => cards[at + 1],
      ArrowLeft: () => cards[at - 1],
      ArrowDown: () => cards.slice(at + 1).find(isBelow) ?? cards.at(-1),
      ArrowUp: () => cards.slice(0, at).findLast(isBelow),
      Home: () => cards[0],
      End: () => cards.at(-1),
    };
    const way = ways[event.key];
    if (!way) return;
    event.preventDefault();
    way()?.focus();
  }

  protected onMenu(event: MouseEvent): void {
    const card = this.cards().find(
      (each) => event.target instanceof Node && each.contains(event.target),
    );
    if (!card) return;
    event.preventDefault();
    const { left, top } = card.getBoundingClientRect();
    // The menu key has no point of its own.
    const at = event.button === 2 ? { x: event.clientX, y: event.clientY } : cornerOf(left, top);
    this.menu.emit({ card, at });
  }

  private placeTabStop(): void {
    const cards = this.cards();
    const stop = cards[this.last] ?? cards[0];
    if (stop !== this.stop) {
      for (const card of [stop, this.stop]) if (card) this.placed.delete(card);
      this.stop = stop;
    }
    for (const card of cards) {
      if (this.placed.has(card)) continue;
      this.placed.add(card);
      card.tabIndex = card === stop ? 0 : -1;
      for (const control of card.querySelectorAll<HTMLElement>('a, button, input, [tabindex]')) {
        if (card === stop && this.passed.delete(control)) control.tabIndex = 0;
        if (card === stop || control.tabIndex !== 0) continue;
        control.tabIndex = -1;
        this.passed.add(control);
      }
    }
  }

  private forgetPlaced(changed: Node): void {
    for (let node: Node | null = changed; node && node !== this.list; node = node.parentNode) {
      if (node instanceof HTMLElement && this.placed.delete(node)) return;
    }
  }

  private isFocusLost(): boolean {
    return this.focused instanceof Node && !this.focused.isConnected;
  }

  private keepFocus(): void {
    this.focused = null;
    if (this.last === -1 || document.activeElement !== document.body) return;
    const cards = this.cards();
    cards[Math.min(this.last, cards.length - 1)]?.focus();
  }
}

const cornerOf = (left: number, top: number): MenuPoint => ({ x: left + 16, y: top + 16 });

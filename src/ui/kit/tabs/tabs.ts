/*
 * Turns a key press on the list into a move of focus and a click on the tab found. The list keeps
 * no record of its tabs: it finds them in the page by the role that the tab directive sets. Which
 * tab is chosen stays with the caller, whose click handler changes the state that flows back into
 * each tab.
 */
import { Directive, booleanAttribute, input } from '@angular/core';

import { nextInTurn } from '../menu/arrow-keys';

type Way = (tabs: HTMLElement[], current?: HTMLElement) => HTMLElement | undefined;

const WAYS: Partial<Record<string, Way>> = {
  ArrowRight: (tabs, current) => nextInTurn(tabs, current, 1),
  ArrowLeft: (tabs, current) => nextInTurn(tabs, current, -1),
  Home: (tabs) => tabs[0],
  End: (tabs) => tabs.at(-1),
};

/** Tabs of which one is chosen. The arrow keys, Home and End go to another one, and choose it. */
@Directive({
  selector: '[qxTabs]',
  host: { class: 'qx-tabs', role: 'tablist', '(keydown)': 'onKey($event)' },
})
export class TabsDirective {
  protected onKey(event: KeyboardEvent): void {
    const find = WAYS[event.key];
    const list = event.currentTarget;
    // Keys without an entry keep their usual effect.
    if (!find || !(list instanceof HTMLElement)) return;
    event.preventDefault();
    const tabs = [...list.querySelectorAll<HTMLElement>('[role=tab]:not(:disabled)')];
    const current = tabs.find((tab) => tab === document.activeElement);
    const next = find(tabs, current);
    next?.focus();
    // Runs the tab's own click handler, so keyboard and mouse choose in the same way.
    next?.click();
  }
}

/** One of the tabs: `<button [qxTab]="view() === 'runs'" (click)="view.set('runs')">Runs</button>`. */
@Directive({
  selector: 'button[qxTab]',
  host: {
    class: 'qx-tab',
    type: 'button',
    role: 'tab',
    '[attr.aria-selected]': 'chosen()',
    '[attr.tabindex]': 'chosen() ? 0 : -1',
  },
})
export class TabDirective {
  readonly chosen = input.required({ alias: 'qxTab', transform: booleanAttribute });
}

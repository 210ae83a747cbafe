import { Directive, booleanAttribute, input } from '@angular/core';

import { nextInTurn } from '../menu/arrow-keys';

/** Tabs of which one is chosen. The arrow keys go from one to the next, and choose it. */
@Directive({
  selector: '[qxTabs]',
  host: { class: 'qx-tabs', role: 'tablist', '(keydown)': 'onKey($event)' },
})
export class TabsDirective {
  protected onKey(event: KeyboardEvent): void {
    const step = { ArrowRight: 1, ArrowLeft: -1 }[event.key];
    const list = event.currentTarget;
    if ((step !== 1 && step !== -1) || !(list instanceof HTMLElement)) return;
    event.preventDefault();
    const tabs = [...list.querySelectorAll<HTMLElement>('[role=tab]:not(:disabled)')];
    const current = tabs.find((tab) => tab === document.activeElement);
    const next = nextInTurn(tabs, current, step);
    next?.focus();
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

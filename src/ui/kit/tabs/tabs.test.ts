/*
 * Runs both tab directives in a small host component that keeps the chosen view in a signal, as a
 * real screen would.
 */
import { Component, signal } from '@angular/core';
import { TestBed } from '@angular/core/testing';

import { TabDirective, TabsDirective } from './tabs';

@Component({
  imports: [TabDirective, TabsDirective],
  template: `
    <div qxTabs aria-label="Views">
      @for (view of ['runs', 'versions', 'notes']; track view) {
        <button [qxTab]="chosen() === view" (click)="chosen.set(view)">{{ view }}</button>
      }
    </div>
  `,
})
class ViewsComponent {
  readonly chosen = signal('runs');
}

it('goes from tab to tab with the arrow keys', async () => {
  const fixture = TestBed.createComponent(ViewsComponent);
  // Focus works only on elements that are in the document.
  document.body.replaceChildren(fixture.nativeElement);
  await fixture.whenStable();
  const stops = () => [...document.querySelectorAll<HTMLElement>('[role=tab][tabindex="0"]')];
  stops()[0]?.focus();
  // The first press goes from "runs" around the start to "notes", the second on to "versions". The
  // event has to bubble, as the listener is on the list.
  for (const key of ['ArrowLeft', 'ArrowLeft']) {
    document.activeElement?.dispatchEvent(new KeyboardEvent('keydown', { key, bubbles: true }));
    await fixture.whenStable();
  }
  expect(fixture.componentInstance.chosen()).toBe('versions');
  // The only Tab stop must have moved along with the focus.
  expect(stops()).toEqual([document.activeElement]);
});

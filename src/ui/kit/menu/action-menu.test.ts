/*
 * Drives two menus that share one list of items through DOM events and checks what the document
 * shows afterwards. Each test calls draw for its own page, then acts on the two trigger buttons or
 * on whatever has the focus. Open menus are read from the whole document by their labels, so one
 * list tells both how many are open and which.
 */
import { Component } from '@angular/core';
import { TestBed } from '@angular/core/testing';

import { windowProviders } from '../../shell/window-providers';
import { ActionMenuComponent } from './action-menu';
import type { ActionMenuItem } from './menu-entries';

@Component({
  imports: [ActionMenuComponent],
  template: `
    <qx-action-menu label="First" [items]="items" (select)="chosen.push($event)" />
    <qx-action-menu label="Second" [items]="items" (select)="chosen.push($event)" />
  `,
})
class RowsComponent {
  readonly chosen: string[] = [];
  readonly items: ActionMenuItem[] = [
    { id: 'export', label: 'Export', disabled: true },
    { id: 'edit', label: 'Edit' },
    { id: 'delete', label: 'Delete', danger: true },
  ];
}

async function draw() {
  TestBed.configureTestingModule({ providers: windowProviders });
  const fixture = TestBed.createComponent(RowsComponent);
  await fixture.whenStable();
  // No menu is open yet, so the buttons found are the two triggers, in template order.
  const [first, second] = (fixture.nativeElement as HTMLElement).querySelectorAll('button');
  return {
    chosen: fixture.componentInstance.chosen,
    first: first!,
    second: second!,
    openMenus: () => [...document.querySelectorAll('[role=menu]')].map((menu) => menu.ariaLabel),
    // Sent from the focused element and bubbling, because the menu listens for arrow keys on its
    // host, above the entries.
    press: (key: string) =>
      document.activeElement?.dispatchEvent(new KeyboardEvent('keydown', { key, bubbles: true })),
  };
}

describe('qx-action-menu', () => {
  it('is open in one place at most', async () => {
    const { first, second, openMenus } = await draw();
    first.click();
    // A scripted click sends no pointerdown, so the first menu closes through the second one's
    // toggle, not through the panel's check for outside presses.
    second.click();
    expect(openMenus()).toEqual(['Second']);
    second.click();
    expect(openMenus()).toEqual([]);
  });

  it('runs an action once and gives the focus back', async () => {
    const { chosen, first, openMenus, press } = await draw();
    first.click();
    // Export comes first but is disabled, so the focus starts at Edit.
    expect(document.activeElement?.textContent.trim()).toBe('Edit');
    // Two entries are enabled: one step up from index 0 gives (0 - 1 + 2) % 2 = 1, which is
    // Delete.
    press('ArrowUp');
    expect(document.activeElement?.textContent.trim()).toBe('Delete');
    (document.activeElement as HTMLElement).click();
    expect(chosen).toEqual(['delete']);
    expect(openMenus()).toEqual([]);
    expect(document.activeElement).toBe(first);
  });

  it('stays open while the page around it loads, until its button scrolls away', async () => {
    const { first, openMenus } = await draw();
    const list = first.closest('qx-action-menu')!.parentElement!;
    // The check for a trigger out of view skips frames whose overflow is visible, so this one has
    // to clip.
    list.style.overflow = 'hidden';
    vi.spyOn(list, 'getBoundingClientRect').mockReturnValue(new DOMRect(0, 0, 400, 300));
    const place = vi.spyOn(first, 'getBoundingClientRect');
    place.mockReturnValue(new DOMRect(350, 100, 32, 32));
    first.click();
    // Moved from 100 to 134, still within the frame's 0 to 300: the panel follows.
    place.mockReturnValue(new DOMRect(350, 134, 32, 32));
    document.body.dispatchEvent(new Event('scroll'));
    window.dispatchEvent(new Event('resize'));
    expect(openMenus()).toEqual(['First']);
    // The bottom edge is now at -40 + 32 = -8, above the frame's top at 0, which closes the menu.
    place.mockReturnValue(new DOMRect(350, -40, 32, 32));
    document.body.dispatchEvent(new Event('scroll'));
    expect(openMenus()).toEqual([]);
  });

  it('keeps Escape from the dialog around it', async () => {
    const { first, openMenus, press } = await draw();
    const heard: string[] = [];
    const listen = (event: KeyboardEvent) => heard.push(event.key);
    // The panel catches keys on the document in the capture phase, so a key it stops never gets
    // down to the body.
    document.body.addEventListener('keydown', listen);
    first.click();
    press('Escape');
    expect([openMenus(), heard]).toEqual([[], []]);
    expect(document.activeElement).toBe(first);
    // With the panel closed its listeners are gone, and the same key passes through.
    press('Escape');
    expect(heard).toEqual(['Escape']);
    document.body.removeEventListener('keydown', listen);
  });
});

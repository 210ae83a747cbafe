/*
 * Drives the virtual list through a host component with 20,000 numbers in rows of 20 pixels.
 * `draw` puts the host into the page and returns helpers that act on the frame, send the events a
 * laid-out page would send, and wait until the drawing has settled. The height comes from
 * `layOutLists`, which has to run before a list is created. With 200 pixels, ten rows fill the
 * view.
 */
import { Component, signal, viewChild } from '@angular/core';
import { TestBed } from '@angular/core/testing';

import { ListRowsDirective } from './list-rows';
import { layOutLists } from './list-view.fixture';
import { VirtualListComponent } from './virtual-list';

@Component({
  imports: [ListRowsDirective, VirtualListComponent],
  template: `
    <qx-virtual-list
      label="Numbers"
      style="height: 200px"
      [rowHeight]="20"
      [identify]="identify"
      [(active)]="active"
      (open)="opened.push($event)"
      (menu)="opened.push(-$event.item)"
    >
      <ng-template [qxRows]="numbers()" let-number>{{ number }} <button>x</button></ng-template>
    </qx-virtual-list>
  `,
})
class NumbersComponent {
  readonly numbers = signal(Array.from({ length: 20_000 }, (_, index) => index));
  readonly active = signal<string | undefined>(undefined);
  readonly list = viewChild.required<VirtualListComponent<number>>(VirtualListComponent);
  /**
   * Collects both outputs: an opened row as its number, a menu as the negative of it.
   */
  readonly opened: number[] = [];
  /**
   * Makes identities texts, which is why `active` is compared with '100' and not with 100.
   */
  readonly identify = String;
}

async function draw() {
  const fixture = TestBed.createComponent(NumbersComponent);
  // Replaces what an earlier test left, so that the search through the document finds this list.
  document.body.replaceChildren(fixture.nativeElement);
  await fixture.whenStable();
  const frame = document.querySelector<HTMLElement>('[role=grid]')!;
  const rows = () => [...frame.querySelectorAll<HTMLElement>('[role=row]')];
  return {
    screen: fixture.componentInstance,
    frame,
    rows,
    // Parsing stops at the first sign that is no digit, so the text of the button in the row does
    // no harm.
    numbers: () => rows().map((row) => Number.parseInt(row.textContent, 10)),
    settle: () => fixture.whenStable(),
    async scrollTo(top: number) {
      frame.scrollTop = top;
      frame.dispatchEvent(new Event('scroll'));
      await fixture.whenStable();
    },
    async press(key: string) {
      frame.dispatchEvent(new KeyboardEvent('keydown', { key, bubbles: true }));
      // The list moves by setting `scrollTop`, but learns its new place in `onScroll`. Without
      // this event the next key would count from the old place.
      frame.dispatchEvent(new Event('scroll'));
      await fixture.whenStable();
    },
  };
}

describe('qx-virtual-list', () => {
  let restore: () => void;
  // Has to come before `draw`, as the list creates its observer after its first render and takes
  // its height from the first report.
  beforeEach(() => (restore = layOutLists(200)));
  afterEach(() => restore());

  it('draws the rows in view, however many there are', async () => {
    const { numbers, scrollTo } = await draw();
    expect(numbers().length).toBeLessThan(40);
    // The view holds 10 rows and 8 spare ones at each end, so rows 9,992 to 10,017 are drawn: 26,
    // below the limit of 40.
    await scrollTo(10_000 * 20);
    expect(numbers()).toContain(10_000);
    expect(numbers()).toContain(10_009);
    expect(numbers().length).toBeLessThan(40);
  });

  it('lets the window answer while the rows in view come', async () => {
    const fixture = TestBed.createComponent(NumbersComponent);
    const rows = () => fixture.nativeElement.querySelectorAll('[role=row]').length;
    // Renders once without waiting, so that the first part of six rows can be counted before the
    // others follow.
    fixture.detectChanges();
    expect(rows()).toBe(6);
    await vi.waitFor(() => expect(rows()).toBeGreaterThan(10));
  });

  it('keeps the rows in view where they are when others arrive above', async () => {
    const { screen, frame, scrollTo, settle, numbers } = await draw();
    // Row 50 is the first in view, cut by 10 pixels. Three rows above it add 60 pixels, so 1010
    // becomes 1070 and the cut stays the same.
    await scrollTo(1010);
    screen.numbers.update((all) => [-3, -2, -1, ...all]);
    await settle();
    expect(frame.scrollTop).toBe(1070);
    expect(numbers()).toContain(50);
    const arrived = document.querySelector<HTMLElement>('.arrived')!;
    expect(arrived.textContent.trim()).toBe('3 new');
    arrived.click();
    // Sends the scroll event for the place that the click has led to.
    await scrollTo(frame.scrollTop);
    expect(numbers()[0]).toBe(-3);
    expect(document.querySelector('.arrived')).toBeNull();
    // At the top, what arrives shows.
    screen.numbers.update((all) => [-4, ...all]);
    await settle();
    expect([numbers()[0], frame.scrollTop]).toEqual([-4, 0]);
  });

  it('begins at the top of another list', async () => {
    const { screen, frame, scrollTo, settle } = await draw();
    await scrollTo(1000);
    // Shares no number with the old list, so there is no row to keep in place.
    screen.numbers.set([30_000, 30_001]);
    await settle();
    expect(frame.scrollTop).toBe(0);
  });

  it('is walked and used by keyboard', async () => {
    const { screen, frame, press, rows } = await draw();
    // The first arrow only enters the list at row 0, the second goes to row 1, and Enter opens
    // that.
    for (const key of ['ArrowDown', 'ArrowDown', 'Enter']) await press(key);
    await press('End');
    expect(screen.active()).toBe('19999');
    const active = rows().find((row) => row.ariaSelected === 'true');
    expect(active?.id).toBe(frame.getAttribute('aria-activedescendant'));
    await press('PageUp');
    await press('Enter');
    frame.dispatchEvent(new MouseEvent('contextmenu', { bubbles: true }));
    // A page is one row less than the view holds: 19,999 - 9 = 19,990. The menu event comes from
    // the frame and not from a row, so it takes the active row.
    expect(screen.opened).toEqual([1, 19_990, -19_990]);
  });

  it('goes on where the user looks', async () => {
    const { screen, scrollTo } = await draw();
    screen.list().focus();
    expect(screen.active()).toBe('0');
    // Row 99 is cut in half here, and 99.5 is rounded up, so the keys start at row 100, the first
    // whole one.
    await scrollTo(1990);
    screen.list().focus();
    expect(screen.active()).toBe('100');
    // Row 100 starts at 2000, between 1900 and 2100, so it is still in view and stays active.
    await scrollTo(1900);
    screen.list().focus();
    expect(screen.active()).toBe('100');
  });

  it('opens a row by a click, but not by one on its own button', async () => {
    const { screen, rows } = await draw();
    rows()[2]?.querySelector('button')?.click();
    expect(screen.opened).toEqual([]);
    rows()[2]?.click();
    expect([screen.opened, screen.active()]).toEqual([[2], '2']);
  });
});

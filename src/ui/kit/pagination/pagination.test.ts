/*
 * Renders the pager and checks its texts, its disabled buttons and the events it sends to its
 * owner. Each test starts with draw, which records both outputs in one list, so the order between
 * page and size events is checked too. The tests don't pass emitted values back in, so the pager
 * stays on its page unless a test sets the input itself.
 */
import { TestBed } from '@angular/core/testing';

import { windowProviders } from '../../shell/window-providers';
import { PaginationComponent } from './pagination';

async function draw(inputs: Record<string, unknown>) {
  TestBed.configureTestingModule({ providers: windowProviders });
  const fixture = TestBed.createComponent(PaginationComponent);
  const events: string[] = [];
  fixture.componentInstance.pageChange.subscribe((page) => events.push(`page ${page}`));
  fixture.componentInstance.pageSizeChange.subscribe((size) => events.push(`size ${size}`));
  for (const [name, value] of Object.entries(inputs)) fixture.componentRef.setInput(name, value);
  await fixture.whenStable();
  const element = fixture.nativeElement as HTMLElement;
  // Looks a button up by its accessible name at the moment of the call, since the names of page
  // buttons change with the current page.
  const button = (label: string) =>
    element.querySelector<HTMLButtonElement>(`button[aria-label="${label}"]`)!;
  // Reads aria-disabled, because the buttons are never truly disabled and so can keep the focus.
  const isDisabled = (label: string) => button(label).ariaDisabled === 'true';
  return { fixture, element, events, button, isDisabled };
}

describe('qx-pagination', () => {
  // With 95 items in pages of 20 there are five pages. The last one starts at 81 and ends at 95,
  // not at 100.
  it.each([
    [{ totalItems: 0 }, '0 items', '« ‹ 1 › »'],
    [{ totalItems: 95, pageSize: 20, page: 2 }, '21–40 of 95', '« ‹ 1 2 3 … 5 › »'],
    [{ totalItems: 200, pageSize: 20, page: 5 }, '81–100 of 200', '« ‹ 1 … 4 5 6 … 10 › »'],
    [{ totalItems: 95, pageSize: 20, page: 5 }, '81–95 of 95', '« ‹ 1 … 4 5 › »'],
  ])('shows %j as "%s"', async (inputs, range, pages) => {
    const { element, isDisabled } = await draw(inputs);
    expect(element.querySelector('.range')?.textContent).toBe(range);
    expect(
      element.querySelector('.pages')?.textContent.split(/\s+/).filter(Boolean).join(' '),
    ).toBe(pages);
    // The defaults repeat those of the component, for rows that leave an input out. For no items,
    // 1 × 15 ≥ 0 makes the last page button disabled.
    const { page = 1, totalItems, pageSize = 15 }: Partial<Record<string, number>> = inputs;
    expect(isDisabled('First page')).toBe(page === 1);
    expect(isDisabled('Last page')).toBe(page * pageSize >= (totalItems ?? 0));
  });

  it('asks its owner for other pages and sizes only', async () => {
    // At the default size of 15, 95 items make seven pages. The page stays 2 throughout, so next
    // asks for 3, and the click on the current page asks for nothing.
    const { fixture, events, button, element } = await draw({ totalItems: 95, page: 2 });
    button('Current Page, Page 2').click();
    button('Next page').click();
    button('Last page').click();
    button('Go to Page 1').click();
    // 15 is the size already in use and must stay silent, so only 50 shows up in the events.
    for (const size of ['15', '50']) {
      element.querySelector<HTMLElement>('qx-select button')?.click();
      // Searched in the whole document, so it doesn't matter where the select puts its list.
      const options = [...document.querySelectorAll<HTMLElement>('[role=option]')];
      options.find((option) => option.textContent.trim() === size)?.click();
      await fixture.whenStable();
    }
    expect(events).toEqual(['page 3', 'page 7', 'page 1', 'size 50']);
  });

  it("shows its owner's size, also one that it does not offer by itself", async () => {
    const { element } = await draw({ totalItems: 60, pageSize: 12 });
    expect(element.querySelector('qx-select')?.textContent.trim()).toBe('12');
  });

  it('keeps the focus where it was used', async () => {
    const { fixture, events, button } = await draw({ totalItems: 200, pageSize: 20, page: 9 });
    const last = button('Go to Page 10');
    const next = button('Next page');
    fixture.componentRef.setInput('page', 10);
    await fixture.whenStable();
    // The same element must be reused when its page becomes the current one. If it were replaced,
    // the focus on it would be gone.
    expect(button('Current Page, Page 10')).toBe(last);
    // A disabled button would lose it.
    expect(next.disabled).toBe(false);
    // Next aims at page 11, which is brought back to 10, the current page, so no event follows.
    next.click();
    expect(events).toEqual([]);
  });

  it('has a short form without numbered pages', async () => {
    const { element, isDisabled } = await draw({
      compact: true,
      totalItems: 41,
      page: 3,
      showSizeChanger: false,
    });
    // 41 items at 15 to a page need three pages, the last holding 11. The two buttons counted
    // below are one step back and one step on.
    expect(element.textContent).toContain('Page 3 of 3');
    expect(isDisabled('Next page')).toBe(true);
    expect(element.querySelectorAll('button')).toHaveLength(2);
    expect(element.querySelector('qx-select')).toBeNull();
  });
});

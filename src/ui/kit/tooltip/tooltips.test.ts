/*
 * Drives the tooltips through real events on a small page, with fake time for the delay before
 * they show. The cases follow the title as it is taken from an element and given back, including
 * when the page changes it in between. The placing is checked apart from that, with plain numbers
 * and no layout.
 */
import { TestBed } from '@angular/core/testing';

import { tooltipPlace } from './tooltip-place';
import { showTooltips } from './tooltips';

describe('tooltips', () => {
  const tip = () => document.querySelector('.qx-tooltip')?.textContent;
  const over = (element: Element) =>
    element.dispatchEvent(new PointerEvent('pointerover', { bubbles: true }));

  beforeEach(() => {
    vi.useFakeTimers();
    // The function injects the document and a DestroyRef, so it can't be called outside of an
    // injection context.
    TestBed.runInInjectionContext(showTooltips);
    document.body.innerHTML =
      '<button title="Delete it"><i></i></button><p title="A name">A name</p><span></span>';
  });

  afterEach(() => vi.useRealTimers());

  it('show the title, and give it back', () => {
    const button = document.querySelector('button')!;
    // The pointer enters the icon inside of the button, so the title has to be found on an
    // ancestor. It is emptied at once, before the tooltip shows at 450 ms.
    over(button.firstElementChild!);
    expect([tip(), button.title]).toEqual([undefined, '']);
    vi.advanceTimersByTime(500);
    expect(tip()).toBe('Delete it');
    over(document.querySelector('span')!);
    expect([tip(), button.title]).toEqual([undefined, 'Delete it']);
  });

  it('keep a title that changed meanwhile', () => {
    const button = document.querySelector('button')!;
    over(button);
    // Nothing is awaited here, so the mutation observer has not run yet. Leaving must notice the
    // new title by itself and not put back the old one.
    button.title = 'Deleting';
    over(document.querySelector('span')!);
    expect(button.title).toBe('Deleting');
  });

  it('stay away once their title is taken away', async () => {
    const button = document.querySelector('button')!;
    over(button);
    button.removeAttribute('title');
    // Mutation observers report in a microtask. This lets that happen before the delay has passed.
    await Promise.resolve();
    vi.advanceTimersByTime(500);
    expect([tip(), button.hasAttribute('title')]).toEqual([undefined, false]);
  });

  it('do not repeat what can be read', () => {
    over(document.querySelector('p')!);
    vi.advanceTimersByTime(500);
    expect(tip()).toBeUndefined();
  });
});

// The tip is 80 by 20. Centred on an owner from 100 to 140, it begins at 120 - 40 = 80, and 6
// below the bottom at 132 is 138. At the lower edge, 598 + 20 + 8 exceeds 600, so it goes to 560 -
// 6 - 20 = 534. At the left edge, 20 - 40 is raised to the margin of 8.
it.each([
  ['below its owner', { left: 100, top: 100 }, { left: 80, top: 138 }],
  ['above it at the lower edge', { left: 100, top: 560 }, { left: 80, top: 534 }],
  ['within the window', { left: 0, top: 100 }, { left: 8, top: 138 }],
])('a tooltip stands %s', (_, { left, top }, place) => {
  const owner = { left, top, bottom: top + 32, width: 40 };
  const tip = { offsetWidth: 80, offsetHeight: 20 };
  expect(tooltipPlace(owner, tip, { width: 800, height: 600 })).toEqual(place);
});

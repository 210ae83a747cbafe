import { DOCUMENT, inject } from '@angular/core';

/**
 * Takes the address out of a link inside the application when the pointer or the focus reaches it.
 * The browser would show it in a corner of the window, and open other windows for some clicks.
 */
export function hideLinkAddresses(): void {
  const document = inject(DOCUMENT);

  const quiet = ({ target }: Event) => {
    const link = closestLink(target, 'a[href^="#"]');
    if (!link) return;
    link.dataset['address'] = link.getAttribute('href') ?? '';
    link.role = 'link';
    // Without an address it would be no stop of Tab any more. A list may have taken it out on purpose.
    const { tabIndex } = link;
    link.removeAttribute('href');
    link.tabIndex = tabIndex;
  };
  document.addEventListener('pointerover', quiet, { capture: true });
  document.addEventListener('focusin', quiet, { capture: true });

  // What the browser does only for links with an address:
  document.addEventListener('keydown', ({ key, target }) => {
    if (key === 'Enter') closestLink(target, 'a[data-address]:focus')?.click();
  });
  document.addEventListener('click', (event) => {
    const link = closestLink(event.target, 'a[data-address]');
    if (link && !event.defaultPrevented) location.hash = link.dataset['address'] ?? '';
  });
}

function closestLink(target: EventTarget | null, selector: string): HTMLAnchorElement | null {
  return target instanceof Element ? target.closest<HTMLAnchorElement>(selector) : null;
}

import { Dialog, type DialogRef } from '@angular/cdk/dialog';
import { inject, provideEnvironmentInitializer } from '@angular/core';

/**
 * Escape leaves every dialog by its own "Close" or "Cancel", as long as nothing was entered there. So
 * a dialog that is at work, whose buttons rest, stays. Those with `data-asks-before-loss` are left with
 * entries too: what they don't keep, they ask about.
 */
export const escapeClosesDialogs = provideEnvironmentInitializer(() => {
  inject(Dialog).afterOpened.subscribe(watch);
});

function watch(dialog: DialogRef<unknown>): void {
  const element = dialog.overlayRef.overlayElement;
  let isTouched = false;
  const touch = ({ target }: Event) => {
    // A search changes nothing.
    const harmless = 'qx-search-field, [role=combobox], [data-asks-before-loss] *';
    isTouched ||= target instanceof Element && !target.closest(harmless);
  };
  element.addEventListener('input', touch, { capture: true });
  element.addEventListener('change', touch, { capture: true });
  dialog.keydownEvents.subscribe((event) => {
    const { key, defaultPrevented, isComposing } = event;
    const isOpen = dialog.componentInstance !== null;
    if (key !== 'Escape' || defaultPrevented || isComposing || isTouched || !isOpen) return;
    // One step back: the page below stays.
    event.preventDefault();
    wayOut(element)?.click();
  });
}

const wayOut = (element: HTMLElement): HTMLButtonElement | undefined =>
  [...element.querySelectorAll('button')].find(
    (button) =>
      !button.disabled &&
      button.ariaDisabled !== 'true' &&
      (button.ariaLabel?.startsWith('Close') || /^(Cancel|Close)$/.test(button.textContent.trim())),
  );

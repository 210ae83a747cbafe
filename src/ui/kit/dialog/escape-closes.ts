import { Dialog, type DialogRef } from '@angular/cdk/dialog';
import { inject, provideEnvironmentInitializer } from '@angular/core';
import { NavigationStart, Router } from '@angular/router';

/**
 * Escape leaves every dialog by its own "Close" or "Cancel", as long as nothing was entered there. So
 * a dialog that is at work, whose buttons rest, stays. Those with `data-asks-before-loss` are left with
 * entries too: what they don't keep, they ask about.
 *
 * The way back through the pages does the same: it leads out of a dialog first.
 */
export const escapeClosesDialogs = provideEnvironmentInitializer(() => {
  const dialogs = inject(Dialog);
  const router = inject(Router);
  const ways = new WeakMap<DialogRef<unknown>, () => void>();
  dialogs.afterOpened.subscribe((dialog) => ways.set(dialog, watch(dialog)));
  router.events.subscribe((event) => {
    const dialog = dialogs.openDialogs.at(-1);
    const isWayBack = event instanceof NavigationStart && event.restoredState;
    if (!dialog || !isWayBack) return;
    router.currentNavigation()?.abort();
    ways.get(dialog)?.();
  });
});

/** Answers with the way out of the dialog. */
function watch(dialog: DialogRef<unknown>): () => void {
  const element = dialog.overlayRef.overlayElement;
  let isTouched = false;
  const touch = ({ target }: Event) => {
    // A search changes nothing.
    const harmless = 'qx-search-field, [role=combobox], [data-asks-before-loss] *';
    isTouched ||= target instanceof Element && !target.closest(harmless);
  };
  element.addEventListener('input', touch, { capture: true });
  element.addEventListener('change', touch, { capture: true });
  const leave = () => {
    if (!isTouched) wayOut(element)?.click();
  };
  dialog.keydownEvents.subscribe(({ key, defaultPrevented, isComposing }) => {
    const isOpen = dialog.componentInstance !== null;
    if (key === 'Escape' && !defaultPrevented && !isComposing && isOpen) leave();
  });
  return leave;
}

const wayOut = (element: HTMLElement): HTMLButtonElement | undefined =>
  [...element.querySelectorAll('button')].find(
    (button) =>
      !button.disabled &&
      button.ariaDisabled !== 'true' &&
      (button.ariaLabel?.startsWith('Close') || /^(Cancel|Close)$/.test(button.textContent.trim())),
  );

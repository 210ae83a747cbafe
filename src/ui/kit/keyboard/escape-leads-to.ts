import { Dialog } from '@angular/cdk/dialog';
import { DOCUMENT, DestroyRef, inject } from '@angular/core';
import { Router } from '@angular/router';

/**
 * Escape leaves the page of a record for the list that the user came from, such as the inbox, or else
 * for what it is part of, as long as nothing in the page wants the key. Nobody loses what they type: fields keep it, and a page with unsaved edits
 * names no address.
 */
export function escapeLeadsTo(address: () => string | undefined): void {
  const document = inject(DOCUMENT);
  const dialogs = inject(Dialog);
  const router = inject(Router);
  const arrival = router.currentNavigation() ?? router.lastSuccessfulNavigation();
  const former = arrival?.previousNavigation?.finalUrl?.toString();
  /** Only records have an address of several parts: two of them would lead to each other for ever. */
  const list = former && /^\/[^/?]+(?:\?|$)/.test(former) ? former : undefined;

  // Asked before the dialog hears the key, which may close it.
  let isCovered = false;
  const lookFirst = () => {
    isCovered = dialogs.openDialogs.length > 0;
  };

  const listener = ({ key, target, defaultPrevented }: KeyboardEvent) => {
    if (key !== 'Escape' || defaultPrevented || isCovered) return;
    const isField =
      target instanceof HTMLElement &&
      (target.isContentEditable || target.matches('input:not([type=checkbox]), textarea'));
    const next = isField ? undefined : address();
    if (next === undefined) return;
    // Its own list knows by itself how it was left.
    void router.navigateByUrl(list && !list.startsWith(next) ? list : next);
  };
  document.addEventListener('keydown', lookFirst, true);
  document.addEventListener('keydown', listener);
  inject(DestroyRef).onDestroy(() => {
    document.removeEventListener('keydown', lookFirst, true);
    document.removeEventListener('keydown', listener);
  });
}

import { effect, inject, untracked } from '@angular/core';

import type { Catalogue } from '../../kit/marketplace/catalogue';
import { ToastService } from '../../services/toast';

/** Tells of installed items that have a newer version: of each version once, as long as the page is open. */
export function announceUpdates(catalogue: Catalogue): void {
  const toasts = inject(ToastService);
  const told = new Set<string>();
  effect(() => {
    const found = catalogue
      .items()
      .flatMap(({ id, updateAvailable, currentRelease }) =>
        updateAvailable && currentRelease ? `${id}:${currentRelease.version}` : [],
      )
      .filter((update) => !told.has(update));
    for (const update of found) told.add(update);
    if (found.length === 0) return;
    const what = found.length === 1 ? 'update is' : 'updates are';
    untracked(() => toasts.info(`${found.length} Marketplace ${what} ready to install.`));
  });
}

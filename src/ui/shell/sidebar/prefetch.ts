import type { Routes } from '@angular/router';

import { idle } from '../../kit/idle';
import { routes } from '../routes';

/** Begins to load the code of a screen that the user seems to go to. */
export function prefetchScreen(path: string): void {
  const route = routes.find((candidate) => `/${candidate.path}` === path);
  // If it fails, the navigation will tell.
  void Promise.resolve(route?.loadComponent?.()).catch(() => undefined);
}

/** Loads the code of all these screens, one after the other, whenever the window has nothing else to do. */
export async function prefetchAtRest(screens: Routes): Promise<void> {
  for (const { loadComponent } of screens) {
    if (!loadComponent) continue;
    await idle();
    await Promise.resolve(loadComponent()).catch(() => undefined);
  }
}

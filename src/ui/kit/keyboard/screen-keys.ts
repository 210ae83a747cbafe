import { Dialog } from '@angular/cdk/dialog';
import { ApplicationRef, DOCUMENT, DestroyRef, inject } from '@angular/core';

import { KeyboardScopeService, chordFromEvent, normalizeChord } from './keyboard-scope';

/**
 * Runs a screen's own shortcuts as long as the calling component lives, wherever the focus is in the
 * window, and before the window's own. Under an open dialog they rest. What a key opens is there, with
 * its focus, before the next key is typed.
 */
export function useScreenKeys(keys: Readonly<Record<string, () => void>>): void {
  const document = inject(DOCUMENT);
  const dialogs = inject(Dialog);
  const application = inject(ApplicationRef);
  const owner = inject(DestroyRef);
  const actions = new Map(Object.entries(keys).map(([chord, run]) => [normalizeChord(chord), run]));

  const listener = (event: KeyboardEvent) => {
    const run = event.key && actions.get(chordFromEvent(event));
    if (!run || event.defaultPrevented || dialogs.openDialogs.length > 0) return;
    event.preventDefault();
    run();
    application.tick();
  };
  document.addEventListener('keydown', listener);
  owner.onDestroy(inject(KeyboardScopeService).claim(Object.keys(keys)));
  owner.onDestroy(() => document.removeEventListener('keydown', listener));
}

import { Dialog } from '@angular/cdk/dialog';
import { DOCUMENT, DestroyRef, inject } from '@angular/core';

import { KeyboardScopeService, chordFromEvent } from '../../kit/keyboard/keyboard-scope';

const STEPS: Readonly<Record<string, 'undo' | 'redo'>> = {
  'mod+z': 'undo',
  'mod+shift+z': 'redo',
  'mod+y': 'redo',
};
/** They take back what was typed in them by themselves. */
const TEXTS = 'textarea, [contenteditable=true], input:not([type=checkbox], [type=radio])';

/** Undo and redo by key, wherever the focus is on the screen, as long as the calling component lives. */
export function useUndoKeys(history: Readonly<Record<'undo' | 'redo', () => unknown>>): void {
  const document = inject(DOCUMENT);
  const dialogs = inject(Dialog);
  const owner = inject(DestroyRef);

  const listener = (event: KeyboardEvent) => {
    const step = event.key ? STEPS[chordFromEvent(event)] : undefined;
    if (!step || event.defaultPrevented || dialogs.openDialogs.length > 0) return;
    if (event.target instanceof Element && event.target.closest(TEXTS)) return;
    event.preventDefault();
    history[step]();
  };
  document.addEventListener('keydown', listener);
  owner.onDestroy(() => document.removeEventListener('keydown', listener));
  owner.onDestroy(inject(KeyboardScopeService).claim(Object.keys(STEPS)));
}

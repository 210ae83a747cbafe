import { DestroyRef, DOCUMENT, inject } from '@angular/core';

import { KeyboardScopeService, keyOf } from '../kit/keyboard/keyboard-scope';
import { ShellDialogs } from './dialogs';
import { SidebarState } from './sidebar/sidebar-state';

/** Runs the main window's own shortcuts. Screens keep the chords that they claim. */
export function installShortcuts(): void {
  const document = inject(DOCUMENT);
  const scope = inject(KeyboardScopeService);
  const dialogs = inject(ShellDialogs);
  const sidebar = inject(SidebarState);

  const shortcuts = [
    { keys: ['k', 'p'], run: () => dialogs.show('commandCenter') },
    { keys: ['/', '?'], run: () => dialogs.show('shortcuts') },
    { keys: ['f1'], bare: true, run: () => dialogs.show('shortcuts') },
    { keys: ['b'], run: () => sidebar.toggle() },
  ];

  const listener = (event: KeyboardEvent) => {
    // A field that the browser fills in reports a key without a name.
    if (!event.key || event.altKey || scope.isClaimed(event)) return;
    // Whoever went elsewhere now would find the question above the next screen, too.
    if (dialogs.isAsking()) return;
    const key = keyOf(event);
    const shortcut = shortcuts.find(
      ({ keys, bare }) => keys.includes(key) && (bare || event.ctrlKey || event.metaKey),
    );
    if (!shortcut) return;
    event.preventDefault();
    void shortcut.run();
  };
  document.addEventListener('keydown', listener);
  inject(DestroyRef).onDestroy(() => document.removeEventListener('keydown', listener));
}

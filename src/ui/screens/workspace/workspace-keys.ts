import { Dialog } from '@angular/cdk/dialog';
import { DOCUMENT, DestroyRef, inject } from '@angular/core';

import { KeyboardScopeService, chordFromEvent } from '../../kit/keyboard/keyboard-scope';

/** How long the second key of Mod+K is awaited, in milliseconds. */
const CHORD_TIME = 1500;

/** What the keys of a workspace do. One that answers false leaves its key to the focused element. */
export interface WorkspaceActions {
  readonly openFolder: () => void;
  /** Answers whether there was one to close. */
  readonly closePalette: () => boolean;
  readonly togglePalette: () => void;
  readonly showCommands: () => void;
  readonly showSearch: () => void;
  readonly showSourceControl: () => void;
  readonly format: () => void;
  readonly save: () => void;
  readonly toggleTerminal: () => void;
  readonly reloadTree: () => void;
  readonly closeFile: () => void;
  readonly insertFile: () => boolean;
  readonly clearChat: () => void;
}

interface Shortcut {
  readonly chords: readonly string[];
  /** The code editor has this key itself. */
  readonly leftToEditor?: true;
  readonly run: (actions: WorkspaceActions) => boolean | void;
}

const SHORTCUTS: readonly Shortcut[] = [
  { chords: ['escape'], run: (actions) => actions.closePalette() },
  { chords: ['mod+p'], run: (actions) => actions.togglePalette() },
  { chords: ['mod+shift+p'], run: (actions) => actions.showCommands() },
  { chords: ['mod+shift+f'], run: (actions) => actions.showSearch() },
  { chords: ['mod+shift+g'], run: (actions) => actions.showSourceControl() },
  { chords: ['alt+shift+f'], leftToEditor: true, run: (actions) => actions.format() },
  { chords: ['mod+s'], leftToEditor: true, run: (actions) => actions.save() },
  { chords: ['mod+`', 'mod+alt+`'], run: (actions) => actions.toggleTerminal() },
  { chords: ['f5'], run: (actions) => actions.reloadTree() },
  { chords: ['mod+w'], run: (actions) => actions.closeFile() },
  { chords: ['mod+i'], run: (actions) => actions.insertFile() },
  { chords: ['mod+l'], run: (actions) => actions.clearChat() },
];
const CHORD = 'mod+k';

const CLAIMED = [
  CHORD,
  ...SHORTCUTS.flatMap(({ chords }) => chords).filter((chord) => chord !== 'escape'),
];

/**
 * Runs the shortcuts of a workspace as long as the calling component lives, wherever the focus is.
 * Keys that a terminal or another control has used are gone before they come here. Under an open
 * dialog the shortcuts rest.
 */
export function useWorkspaceKeys(): (actions: WorkspaceActions) => void {
  const document = inject(DOCUMENT);
  const dialogs = inject(Dialog);
  const scope = inject(KeyboardScopeService);
  const owner = inject(DestroyRef);

  return (actions) => {
    let chord: ReturnType<typeof setTimeout> | undefined;
    const listener = (event: KeyboardEvent) => {
      if (!event.key || dialogs.openDialogs.length > 0) return;
      const isSecond = chord !== undefined;
      clearTimeout(chord);
      chord = undefined;
      if (event.defaultPrevented) return;
      if (isSecond && ['o', 'shift+o'].includes(chordFromEvent(event))) {
        event.preventDefault();
        actions.openFolder();
      } else if (chordFromEvent(event) === CHORD) {
        event.preventDefault();
        chord = setTimeout(() => (chord = undefined), CHORD_TIME);
      } else if (runShortcut(event, actions)) event.preventDefault();
    };
    document.addEventListener('keydown', listener);
    owner.onDestroy(() => {
      document.removeEventListener('keydown', listener);
      clearTimeout(chord);
    });
    owner.onDestroy(scope.claim(CLAIMED));
  };
}

function runShortcut(event: KeyboardEvent, actions: WorkspaceActions): boolean {
  // With Alt, a Mac writes other letters.
  const letter = event.altKey && /^Key([A-Z])$/.exec(event.code)?.[1]?.toLowerCase();
  const chord = letter ? chordFromEvent(event).replace(/[^+]+$/, letter) : chordFromEvent(event);
  const shortcut = SHORTCUTS.find(({ chords }) => chords.includes(chord));
  const isInEditor = event.target instanceof Element && event.target.closest('qx-code-editor');
  if (!shortcut || (shortcut.leftToEditor && isInEditor)) return false;
  return shortcut.run(actions) !== false;
}

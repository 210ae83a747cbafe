import { Service } from '@angular/core';

/**
 * Settles who owns a key chord. A screen claims the chords that it handles itself while it is open,
 * and the window's own shortcuts leave claimed chords alone.
 *
 * A chord is written "mod+alt+shift+key", where "mod" stands for Ctrl and for Cmd. A claim covers
 * exactly the modifiers it names: "mod+k" does not cover Ctrl+Shift+K.
 */
@Service()
export class KeyboardScopeService {
  private readonly claims = new Map<string, number>();

  /** Claims the chords, in any case and order of modifiers, until the returned function is called. */
  claim(chords: readonly string[]): () => void {
    const claimed = new Set(chords.map(normalizeChord));
    for (const chord of claimed) this.claims.set(chord, (this.claims.get(chord) ?? 0) + 1);
    let released = false;
    return () => {
      if (released) return;
      released = true;
      for (const chord of claimed) {
        const left = (this.claims.get(chord) ?? 1) - 1;
        if (left > 0) this.claims.set(chord, left);
        else this.claims.delete(chord);
      }
    };
  }

  isClaimed(event: KeyboardEvent): boolean {
    return this.claims.has(chordFromEvent(event));
  }
}

const modifierNames = {
  mod: ['mod', 'ctrl', 'cmd', 'meta'],
  alt: ['alt'],
  shift: ['shift'],
};

export function normalizeChord(text: string): string {
  const parts = text
    .toLowerCase()
    .split('+')
    .map((part) => part.trim())
    .filter(Boolean);
  const key = parts.pop() ?? '';
  const held = Object.entries(modifierNames)
    .filter(([, names]) => names.some((name) => parts.includes(name)))
    .map(([modifier]) => modifier);
  return [...held, key].join('+');
}

const notLatin = /^(?!\p{Script=Latin})\p{L}+$/u;

/** The key in lower case. A keyboard that writes Greek or Russian has the Latin letters, too. */
export function keyOf({ key, code }: KeyboardEvent): string {
  const letter = notLatin.test(key) ? /^Key([A-Z])$/.exec(code)?.[1] : undefined;
  return (letter ?? key).toLowerCase();
}

export function chordFromEvent(event: KeyboardEvent): string {
  const held = [
    (event.ctrlKey || event.metaKey) && 'mod',
    event.altKey && 'alt',
    event.shiftKey && 'shift',
  ].filter((modifier) => modifier !== false);
  return [...held, keyOf(event)].join('+');
}

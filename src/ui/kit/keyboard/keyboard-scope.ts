import { Service, signal, untracked } from '@angular/core';

/**
 * Settles who owns a key chord. A screen claims the chords that it handles itself while it is open,
 * and the window's own shortcuts leave claimed chords alone.
 *
 * A chord is written "mod+alt+shift+key", where "mod" stands for Ctrl and for Cmd. A claim covers
 * exactly the modifiers it names: "mod+k" does not cover Ctrl+Shift+K.
 */
@Service()
export class KeyboardScopeService {
  private readonly claims = signal<ReadonlyMap<string, number>>(new Map());

  /** Claims the chords, in any case and order of modifiers, until the returned function is called. */
  claim(chords: readonly string[]): () => void {
    const claimed = new Set(chords.map(normalizeChord));
    this.count(claimed, 1);
    let released = false;
    return () => {
      if (released) return;
      released = true;
      this.count(claimed, -1);
    };
  }

  private count(chords: ReadonlySet<string>, change: 1 | -1): void {
    // Screens claim their keys while they are being drawn.
    untracked(() =>
      this.claims.update((claims) => {
        const next = new Map(claims);
        for (const chord of chords) next.set(chord, (next.get(chord) ?? 0) + change);
        return next;
      }),
    );
  }

  isClaimed(event: KeyboardEvent): boolean {
    return this.hasOwner(chordFromEvent(event));
  }

  /** Whether a screen has claimed the chord, for those who show whose key it is. */
  hasOwner(chord: string): boolean {
    return (this.claims().get(chord) ?? 0) > 0;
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

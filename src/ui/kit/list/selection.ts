/*
 * Keeps ids in a signal and replaces the set on every change, because a set altered in place would
 * notify nobody.
 */
import { signal } from '@angular/core';

/** What the user ticked in a list, by identity. */
export class Selection {
  private readonly state = signal<ReadonlySet<string>>(new Set());
  readonly ids = this.state.asReadonly();

  set(ids: readonly string[]): void {
    this.state.set(new Set(ids));
  }

  clear(): void {
    this.set([]);
  }

  toggle(id: string): void {
    this.state.update((selected) => {
      const ids = new Set(selected);
      // `delete` returns false for an absent id, which is then added.
      if (!ids.delete(id)) ids.add(id);
      return ids;
    });
  }
}

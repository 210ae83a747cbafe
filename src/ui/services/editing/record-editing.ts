import { computed, signal } from '@angular/core';
import { enablePatches, produceWithPatches } from 'immer';

import { EditHistory, changedFields } from './edit-history';
import { withKnownParts } from './with-known-parts';

enablePatches();

/**
 * What an editor wants changed: it writes into the copy that it is given. Parts of an editor hand
 * these on (`changed = output<Change<WorkflowStep>>()`); nothing ever writes into what a signal holds.
 */
export type Change<T> = (draft: T) => void;

/**
 * A record that a screen edits, as a value that nothing ever writes into. Every edit makes a new one,
 * which shares all that is unchanged: only what changed is drawn again, and an undo is one assignment.
 * `storeEdits` saves it, `holdEdits` and the guard `askBeforeLoss` keep its edits from being lost, and
 * `useUndoKeys` gives the screen its keys.
 */
export class RecordEditing<T extends object> {
  private readonly shown = signal<T | null>(null);
  private readonly history;
  private readonly edits = signal(0);
  private readonly storedEdits = signal(0);
  /** What is stored, as the value that was shown: an undo leads back to its fields. */
  private readonly stored = signal<T | null>(null);

  readonly value = this.shown.asReadonly();
  readonly canUndo;
  readonly canRedo;
  /** There are changes that are not stored. */
  readonly dirty = computed(
    () => this.edits() !== this.storedEdits() && !haveSameFields(this.shown(), this.stored()),
  );

  /** Another number for each record that is opened: an answer that comes later belongs elsewhere. */
  visit = 0;

  /**
   * `tell` hears which fields an undo or redo put back, so that the screen can show them. `mostUndos`
   * edits can be taken back, when it is given.
   */
  constructor(
    private readonly tell: (fields: readonly string[]) => void = () => undefined,
    mostUndos?: number,
  ) {
    this.history = new EditHistory<T>(mostUndos);
    this.canUndo = this.history.canUndo;
    this.canRedo = this.history.canRedo;
  }

  /** Shows a record in place of any other. One that was never stored like this is unsaved. */
  open(record: T, isStored = true): void {
    this.visit++;
    this.history.clear();
    this.show(record);
    this.stored.set(isStored ? record : null);
    if (isStored) this.storedEdits.set(this.edits());
  }

  close(): void {
    this.visit++;
    this.history.clear();
    this.shown.set(null);
    this.stored.set(null);
    this.storedEdits.set(this.edits());
  }

  /** Answers whether anything changed. A change that refuses to change records nothing. */
  edit(change: Change<T>): boolean {
    const before = this.shown();
    if (!before) return false;
    const [after, patches] = produceWithPatches<T, T>(before, (draft) => void change(draft));
    if (after === before) return false;
    this.history.record(before, after, patches);
    this.show(after);
    return true;
  }

  /** One edit, whatever it brings: a file, or what a model made of the record. */
  replace(record: T): boolean {
    const before = this.shown();
    const after = withKnownParts(before, record);
    if (!before || !after || after === before) return false;
    this.history.record(before, after);
    this.show(after);
    return true;
  }

  undo(): boolean {
    return this.goTo((now) => this.history.undo(now));
  }

  redo(): boolean {
    return this.goTo((now) => this.history.redo(now));
  }

  /** A mark for `noteStored`. */
  moment(): number {
    return this.edits();
  }

  /**
   * What stood here at that moment is stored now, as `record`. Later edits stay, and so does what can
   * be undone.
   */
  noteStored(record: T, moment = this.moment()): void {
    this.storedEdits.set(moment);
    if (this.edits() !== moment) return this.stored.set(null);
    const known = withKnownParts(this.shown(), record);
    this.shown.set(known);
    this.stored.set(known);
  }

  private goTo(find: (now: T) => T | undefined): boolean {
    const before = this.shown();
    const after = before && find(before);
    if (!after) return false;
    this.show(after);
    this.tell(changedFields(before, after));
    return true;
  }

  private show(record: T): void {
    this.shown.set(record);
    this.edits.update((count) => count + 1);
  }
}

const haveSameFields = (one: object | null, other: object | null) =>
  one !== null && other !== null && changedFields(one, other).length === 0;

import { computed, signal } from '@angular/core';
import { type Patch, produce } from 'immer';

/** Typing that goes on within this time is one entry. */
const TYPING_PAUSE_MS = 1000;

/** The fields that an edit changed, as they were on its other side. One without a value was not there. */
type Entry = ReadonlyMap<string, unknown>;

/**
 * The states that the edits of a record can go back to, newest last. What else happened to it
 * meanwhile stays, as a new version after a save does.
 */
export class EditHistory<T extends object> {
  private readonly past = signal<readonly Entry[]>([]);
  private readonly future = signal<readonly Entry[]>([]);
  private typing = { place: '', until: 0 };

  /** `most` entries are kept. */
  constructor(private readonly most = 20) {}

  readonly canUndo = computed(() => this.past().length > 0);
  readonly canRedo = computed(() => this.future().length > 0);

  /** `patches` say what the edit changed. Without them, it is never taken for typing that goes on. */
  record(before: T, after: T, patches: readonly Patch[] = []): void {
    const place = typedPlace(patches);
    const goesOn = place !== '' && place === this.typing.place && Date.now() < this.typing.until;
    this.typing = { place, until: Date.now() + TYPING_PAUSE_MS };
    this.future.set([]);
    if (goesOn) return;
    const entry = fieldsOf(before, changedFields(before, after));
    this.past.update((past) => [...past, entry].slice(-this.most));
  }

  undo(now: T): T | undefined {
    return this.step(this.past, this.future, now);
  }

  redo(now: T): T | undefined {
    return this.step(this.future, this.past, now);
  }

  clear(): void {
    this.past.set([]);
    this.future.set([]);
    this.typing = { place: '', until: 0 };
  }

  private step(from: typeof this.past, to: typeof this.past, now: T): T | undefined {
    const entry = from().at(-1);
    if (!entry) return undefined;
    this.typing = { place: '', until: 0 };
    from.update((entries) => entries.slice(0, -1));
    to.update((entries) => [...entries, fieldsOf(now, [...entry.keys()])]);
    return produce(now, (draft) => {
      for (const [field, value] of entry) {
        if (value === undefined) Reflect.deleteProperty(draft, field);
        else Reflect.set(draft, field, value);
      }
    });
  }
}

/** The fields that hold another value, be it an equal one. */
export function changedFields(before: object, after: object): readonly string[] {
  const names = new Set([...Object.keys(before), ...Object.keys(after)]);
  return [...names].filter((name) => Reflect.get(before, name) !== Reflect.get(after, name));
}

const fieldsOf = (record: object, names: readonly string[]): Entry =>
  new Map(names.map((name) => [name, Reflect.get(record, name)]));

/** The one text that an edit replaced, or nothing when it did anything else. */
function typedPlace(patches: readonly Patch[]): string {
  const [patch, ...others] = patches;
  return patch && others.length === 0 && patch.op === 'replace' && typeof patch.value === 'string'
    ? patch.path.join('/')
    : '';
}

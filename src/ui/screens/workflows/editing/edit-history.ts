import { computed, signal } from '@angular/core';
import type { Patch } from 'immer';

import type { WorkflowDefinition } from '#shared/workflow/definition';

const MOST_ENTRIES = 20;
/** Typing that goes on within this time is one entry. */
const TYPING_PAUSE_MS = 1000;

/** The fields of the workflow that an edit changed, as they were on its other side. */
type Entry = Partial<WorkflowDefinition>;

/**
 * The states that an edit can go back to, newest last. What else happened to the workflow meanwhile
 * stays: a new version after a save, or a name that was given elsewhere.
 */
export class EditHistory {
  private readonly past = signal<readonly Entry[]>([]);
  private readonly future = signal<readonly Entry[]>([]);
  private typing = { place: '', until: 0 };

  readonly canUndo = computed(() => this.past().length > 0);
  readonly canRedo = computed(() => this.future().length > 0);

  /** `before` is the state that the edit left, `patches` what it changed there. */
  record(before: WorkflowDefinition, patches: readonly Patch[]): void {
    const place = typedPlace(patches);
    const goesOn = place !== '' && place === this.typing.place && Date.now() < this.typing.until;
    this.typing = { place, until: Date.now() + TYPING_PAUSE_MS };
    this.future.set([]);
    if (goesOn) return;
    const entry = fieldsOf(before, new Set(patches.map(({ path: [field] }) => String(field))));
    this.past.update((past) => [...past, entry].slice(-MOST_ENTRIES));
  }

  undo(now: WorkflowDefinition | null): WorkflowDefinition | undefined {
    return this.step(this.past, this.future, now);
  }

  redo(now: WorkflowDefinition | null): WorkflowDefinition | undefined {
    return this.step(this.future, this.past, now);
  }

  clear(): void {
    this.past.set([]);
    this.future.set([]);
    this.typing = { place: '', until: 0 };
  }

  private step(
    from: typeof this.past,
    to: typeof this.past,
    now: WorkflowDefinition | null,
  ): WorkflowDefinition | undefined {
    const entry = from().at(-1);
    if (!entry || !now) return undefined;
    this.typing = { place: '', until: 0 };
    from.update((entries) => entries.slice(0, -1));
    to.update((entries) => [...entries, fieldsOf(now, new Set(Object.keys(entry)))]);
    return { ...now, ...entry };
  }
}

const fieldsOf = (workflow: WorkflowDefinition, names: ReadonlySet<string>): Entry =>
  Object.fromEntries(Object.entries(workflow).filter(([name]) => names.has(name)));

/** The one text that an edit replaced, or nothing when it did anything else. */
function typedPlace(patches: readonly Patch[]): string {
  const [patch, ...others] = patches;
  return patch && others.length === 0 && patch.op === 'replace' && typeof patch.value === 'string'
    ? patch.path.join('/')
    : '';
}

import { computed, signal } from '@angular/core';

type Change<Value> = (value: Value) => Value;

/**
 * What a store loads, and what events change. An answer may be older than an event that came while
 * it was on its way: what the event has changed is changed in the answer, too. Of answers that
 * overtake each other, the one that was asked for last stays. So whoever has waited for a load finds
 * at least what was true when it began.
 */
export class LoadedValue<Value> {
  private readonly state;
  private readonly loads = signal<ReadonlySet<number>>(new Set());
  private readonly answered = signal(false);
  /** Numbers loads and changes in their order. */
  private last = 0;
  /** The load that each part is from. */
  private readonly shown = new Map<string, number>();
  /** What has changed since the oldest load under way began. */
  private changes: { readonly number: number; readonly change: Change<Value> }[] = [];

  readonly value;
  readonly loaded = this.answered.asReadonly();
  readonly loading = computed(() => this.loads().size > 0);

  constructor(initial: Value) {
    this.state = signal(initial);
    this.value = this.state.asReadonly();
  }

  /** Answers whether the value is now what this load has brought. */
  load(ask: () => Promise<Value>): Promise<boolean> {
    return this.loadPart('', async () => {
      const answer = await ask();
      return () => answer;
    });
  }

  /** Loads a part that overtakes only itself. `ask` answers how the part is put into the value. */
  async loadPart(part: string, ask: () => Promise<Change<Value>>): Promise<boolean> {
    const number = ++this.last;
    this.loads.update((loads) => new Set(loads).add(number));
    try {
      const take = await ask();
      if (number < (this.shown.get(part) ?? 0)) return false;
      this.shown.set(part, number);
      const since = this.changes.filter((change) => change.number > number);
      this.state.update((value) => since.reduce((so, { change }) => change(so), take(value)));
      this.answered.set(true);
      return true;
    } finally {
      this.loads.update((loads) => new Set([...loads].filter((load) => load !== number)));
      if (!this.loading()) this.changes = [];
    }
  }

  /** The change may be made again, to an answer that knows it already. */
  change(change: Change<Value>): void {
    if (this.loading()) this.changes.push({ number: ++this.last, change });
    this.state.update(change);
  }

  /** Loads again after an event that says only that something has changed. */
  reload(load: () => Promise<unknown>): void {
    // A value that nobody has asked for yet is read when somebody does. A failure keeps what is known.
    if (this.last > 0) load().catch(() => undefined);
  }
}

import { type WritableSignal, linkedSignal } from '@angular/core';

/** How a value is written for editing, and what was written means. */
export interface WrittenForm<Value, Written> {
  readonly write: (value: Value) => Written;
  readonly read: (written: Written) => Value;
}

/** What was typed for a value, as it was typed for as long as it still means that value. */
export const typed = <Value, Written>(
  value: () => Value,
  { write, read }: WrittenForm<Value, Written>,
): WritableSignal<Written> =>
  linkedSignal<Value, Written>({
    source: value,
    computation: (now, before) =>
      before && JSON.stringify(read(before.value)) === JSON.stringify(now)
        ? before.value
        : write(now),
  });

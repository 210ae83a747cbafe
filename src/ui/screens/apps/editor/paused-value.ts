import { DestroyRef, type Signal, effect, inject, signal, untracked } from '@angular/core';

const PAUSE_MS = 120;

/**
 * A value that follows once its source has been still for a moment, for what is too slow to happen at
 * every key. Where `mayWait` answers false, it follows at once.
 */
export function pausedValue<Value>(
  source: Signal<Value>,
  mayWait: (shown: Value, next: Value) => boolean,
): Signal<Value> {
  const shown = signal(untracked(source));
  let timer: ReturnType<typeof setTimeout> | undefined;
  effect(() => {
    const next = source();
    clearTimeout(timer);
    if (mayWait(untracked(shown), next)) timer = setTimeout(() => shown.set(next), PAUSE_MS);
    else shown.set(next);
  });
  inject(DestroyRef).onDestroy(() => clearTimeout(timer));
  return shown.asReadonly();
}

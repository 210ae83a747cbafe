import {
  DestroyRef,
  Injector,
  type Signal,
  afterNextRender,
  effect,
  inject,
  signal,
  untracked,
} from '@angular/core';

const SHORTEST_PAUSE_MS = 120;
const LONGEST_PAUSE_MS = 1000;

/**
 * A value that follows once its source has been still for a moment, for what is too slow to happen at
 * every key: the longer it took to draw last time, the longer the moment. Where `mayWait` answers
 * false, it follows at once.
 */
export function pausedValue<Value>(
  source: Signal<Value>,
  mayWait: (shown: Value, next: Value) => boolean,
): Signal<Value> {
  const injector = inject(Injector);
  const shown = signal(untracked(source));
  let timer: ReturnType<typeof setTimeout> | undefined;
  let pause = SHORTEST_PAUSE_MS;

  const show = (value: Value) => {
    const begin = performance.now();
    shown.set(value);
    const measure = () => {
      const cost = performance.now() - begin;
      pause = Math.min(LONGEST_PAUSE_MS, Math.max(SHORTEST_PAUSE_MS, cost * 6));
    };
    afterNextRender(measure, { injector });
  };
  effect(() => {
    const next = source();
    clearTimeout(timer);
    if (mayWait(untracked(shown), next)) timer = setTimeout(() => show(next), pause);
    else show(next);
  });
  inject(DestroyRef).onDestroy(() => clearTimeout(timer));
  return shown.asReadonly();
}

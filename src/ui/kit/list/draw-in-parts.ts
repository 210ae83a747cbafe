import {
  PendingTasks,
  type WritableSignal,
  afterRenderEffect,
  inject,
  signal,
} from '@angular/core';

/**
 * How many entries of a list are drawn so far: a few at first, then as many more at a time until
 * `isWhole`. The window answers between them, however long the list is.
 */
export function drawInParts(
  atOnce: number,
  isWhole: (count: number) => boolean,
): WritableSignal<number> {
  const drawn = signal(atOnce);
  const pending = inject(PendingTasks);
  afterRenderEffect((onCleanup) => {
    if (isWhole(drawn())) return;
    const next = setTimeout(() => drawn.update((count) => count + atOnce));
    const isDone = pending.add();
    onCleanup(() => {
      clearTimeout(next);
      isDone();
    });
  });
  return drawn;
}

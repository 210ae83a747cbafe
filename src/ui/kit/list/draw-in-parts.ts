import { type WritableSignal, afterRenderEffect, signal } from '@angular/core';

/**
 * How many entries of a list are drawn so far: a few at first, then as many more at a time until
 * `isWhole`. The window answers between them, however long the list is.
 */
export function drawInParts(
  atOnce: number,
  isWhole: (count: number) => boolean,
): WritableSignal<number> {
  const drawn = signal(atOnce);
  afterRenderEffect((onCleanup) => {
    if (isWhole(drawn())) return;
    const next = setTimeout(() => drawn.update((count) => count + atOnce));
    onCleanup(() => clearTimeout(next));
  });
  return drawn;
}

import {
  ElementRef,
  Injector,
  type WritableSignal,
  afterNextRender,
  inject,
  linkedSignal,
} from '@angular/core';

let lastKey = 0;

export const newRowKey = (): number => ++lastKey;

/** A key for each row. Whoever adds, removes or moves rows does the same with the keys. */
export const createRowKeys = (length: () => number): WritableSignal<readonly number[]> =>
  linkedSignal<number, readonly number[]>({
    source: length,
    computation: (count, previous) =>
      Array.from({ length: count }, (_, index) => previous?.value[index] ?? newRowKey()),
  });

/** To be drawn with `track row.key`, so that what is drawn stays with its row too. */
export const withKeys = <Item>(items: readonly Item[], keys: readonly number[]) =>
  items.map((item, index) => ({ item, key: keys[index] }));

/** Leads on whoever changed the rows by keyboard, once they are drawn. Call it in a constructor. */
export function createRowFocus(): (place: string) => void {
  const injector = inject(Injector);
  const element = inject<ElementRef<HTMLElement>>(ElementRef).nativeElement;
  const focusable = ':is(button, input, textarea, select):enabled:not([hidden])';
  return (place) => {
    afterNextRender(
      () => {
        // The first control there that can take it.
        const found =
          element.querySelector<HTMLElement>(`${place}${focusable}, ${place} ${focusable}`) ??
          element.querySelector<HTMLElement>(`.add${focusable}`);
        found?.focus();
      },
      { injector },
    );
  };
}

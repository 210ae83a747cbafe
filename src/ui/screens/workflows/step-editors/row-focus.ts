import { ElementRef, Injector, afterNextRender, inject } from '@angular/core';

/**
 * For an editor whose rows are the items of its first list. Gives what moves the focus to a row that
 * is about to come, or away from one that is about to go: to the row that takes its place, the last
 * one, or the button that adds rows.
 */
export function injectRowFocus(): (index: number) => void {
  const { nativeElement } = inject<ElementRef<HTMLElement>>(ElementRef);
  const injector = inject(Injector);
  const focus = (index: number) => {
    const rows = [...(nativeElement.querySelector('ul')?.children ?? [])];
    const row = rows[Math.min(index, rows.length - 1)];
    const field = row?.querySelector('input');
    (field ?? nativeElement.querySelector<HTMLElement>('.add'))?.focus();
    field?.select();
  };
  return (index) => afterNextRender(() => focus(index), { injector });
}

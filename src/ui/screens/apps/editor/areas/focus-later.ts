import { ElementRef, Injector, afterNextRender, inject } from '@angular/core';

/**
 * Gives the focus to an element inside the component once the edit is drawn: the first of `selectors`
 * that is there, and the last of its kind. `selects` offers its text to be replaced.
 */
export function focusLater(): (selectors: readonly string[], selects?: boolean) => void {
  const injector = inject(Injector);
  const host = inject<ElementRef<HTMLElement>>(ElementRef).nativeElement;
  return (selectors, selects = false) => {
    const focus = () => {
      const found = selectors.map((each) => [...host.querySelectorAll<HTMLElement>(each)].at(-1));
      const place = found.find((element) => element !== undefined);
      place?.focus();
      if (selects && place instanceof HTMLInputElement) place.select();
    };
    afterNextRender(focus, { injector });
  };
}

import { type Injector, afterNextRender } from '@angular/core';

/**
 * Keeps the focus in a part of the page whose controls are about to come, go or move: when the
 * focused one is gone after that, `target` takes the focus.
 */
export function holdFocus(area: Element, target: HTMLElement | null, injector: Injector): void {
  if (!area.contains(document.activeElement)) return;
  const read = () => {
    if (!area.contains(document.activeElement)) target?.focus({ preventScroll: true });
  };
  afterNextRender({ read }, { injector });
}

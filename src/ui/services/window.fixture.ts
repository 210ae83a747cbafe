import { TestBed } from '@angular/core/testing';

import { ToastService } from './toast';

/** The button or field of a name, the one on top if a dialog has another. */
export function findControl(name: string): HTMLElement {
  const control = [...document.querySelectorAll<HTMLElement>('button, input')].findLast(
    ({ ariaLabel, textContent }) => [ariaLabel, textContent.trim()].includes(name),
  );
  if (!control) throw new Error(`There is no "${name}".`);
  return control;
}

/** What the user is told in the corner of the window. */
export const shownToasts = (): string[] =>
  TestBed.inject(ToastService)
    .toasts()
    .map(({ title, body }) => `${title}: ${body}`);

import { DialogRef } from '@angular/cdk/dialog';
import { type Signal, inject } from '@angular/core';

/** Lets Escape close a form, wherever its dialog has the focus, as long as nothing would be lost. */
export function closeUntouched(form: Signal<unknown>): void {
  const dialog = inject(DialogRef);
  const untouched = form();
  dialog.keydownEvents.subscribe(({ key, defaultPrevented, isComposing }) => {
    if (key !== 'Escape' || defaultPrevented || isComposing) return;
    if (form() === untouched) dialog.close();
  });
}

import type { Dialog, DialogConfig } from '@angular/cdk/dialog';
import type { ComponentType } from '@angular/cdk/overlay';
import { firstValueFrom } from 'rxjs';

/** Resolves with what the dialog closes with, or with nothing when the user leaves it. */
export async function openDialog<Result = void>(
  dialog: Dialog,
  component: ComponentType<unknown>,
  config: Pick<DialogConfig, 'data' | 'ariaLabel' | 'autoFocus' | 'disableClose'>,
): Promise<Result | undefined> {
  // Both clicks of a double click ask for it when it has to be loaded first.
  const isOpen = dialog.openDialogs.some((open) => open.componentInstance instanceof component);
  if (isOpen) return undefined;
  const { closed } = dialog.open<Result | null>(component, config);
  loseSecondClick();
  const result = await firstValueFrom(closed, { defaultValue: undefined });
  loseSecondClick();
  return result ?? undefined;
}

/** That of a double click that opened or closed a dialog hits whatever lies there now. */
export function loseSecondClick(): void {
  document.addEventListener('click', ignoreSecondClick, { capture: true, once: true });
}

function ignoreSecondClick(event: MouseEvent): void {
  if (event.detail < 2) return;
  event.preventDefault();
  event.stopPropagation();
}

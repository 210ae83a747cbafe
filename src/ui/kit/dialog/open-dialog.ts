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
  return (await firstValueFrom(closed, { defaultValue: undefined })) ?? undefined;
}

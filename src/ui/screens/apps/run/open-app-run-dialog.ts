import type { Dialog } from '@angular/cdk/dialog';

import type { AppDefinition } from '#shared/records/app';

import { openDialog } from '../../../kit/dialog/open-dialog';

/** Offers the form of an app, and its result beside it. */
export async function openAppRunDialog(dialog: Dialog, app: AppDefinition): Promise<void> {
  const { AppRunDialogComponent } = await import('./app-run-dialog');
  await openDialog(dialog, AppRunDialogComponent, {
    ariaLabel: app.name,
    autoFocus: '.form :is(input, textarea, button)',
    data: app,
  });
}

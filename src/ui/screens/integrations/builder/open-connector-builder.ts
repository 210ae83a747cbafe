import type { Dialog } from '@angular/cdk/dialog';

import { openDialog } from '../../../kit/dialog/open-dialog';

export interface ConnectorBuilderData {
  /** What to go on with. Without it, a new connector is begun. */
  readonly manifestText?: string;
}

/** Resolves with whether a connector was installed. */
export async function openConnectorBuilder(
  dialog: Dialog,
  data: ConnectorBuilderData = {},
): Promise<boolean> {
  const { ConnectorBuilderDialogComponent } = await import('./connector-builder');
  const hasInstalled = await openDialog<boolean>(dialog, ConnectorBuilderDialogComponent, {
    data,
    autoFocus: '.tools button',
    ariaLabel: 'Connector builder',
  });
  return hasInstalled === true;
}

import type { Dialog } from '@angular/cdk/dialog';

import type { DatabaseConnection, DatabaseTlsMode } from '#shared/records/data-source';

import { openDialog } from '../../../kit/dialog/open-dialog';

export interface ConnectionEditorData {
  /** Without one, a connection is added. */
  readonly connection?: DatabaseConnection;
  /** What would mend its last failure. */
  readonly suggestedSslMode?: DatabaseTlsMode;
}

/** Resolves with the saved connection, or with nothing when the user leaves without saving. */
export async function openDatabaseConnectionEditor(
  dialog: Dialog,
  data: ConnectionEditorData = {},
): Promise<DatabaseConnection | undefined> {
  const { DatabaseConnectionEditorComponent } = await import('./connection-editor');
  return openDialog<DatabaseConnection>(dialog, DatabaseConnectionEditorComponent, {
    data,
    autoFocus: data.connection ? '.qx-input' : 'input:checked',
    ariaLabel: data.connection ? 'Edit database connection' : 'New database connection',
  });
}

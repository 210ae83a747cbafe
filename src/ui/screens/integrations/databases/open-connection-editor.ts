import type { Dialog } from '@angular/cdk/dialog';

import type { DatabaseConnection, DatabaseTlsMode } from '#shared/records/data-source';

export interface ConnectionEditorData {
  /** Without one, a connection is added. */
  readonly connection?: DatabaseConnection;
  /** What would mend its last failure. */
  readonly suggestedSslMode?: DatabaseTlsMode;
}

/** Resolves with the saved connection, or with nothing when the user leaves without saving. */
export async function openDatabaseConnectionEditor(
  _dialog: Dialog,
  _data: ConnectionEditorData = {},
): Promise<DatabaseConnection | undefined> {
  throw new Error('The editor of database connections comes with a later version of Orvane.');
}

import type { Dialog } from '@angular/cdk/dialog';

import type { DatabaseConnection } from '#shared/records/data-source';
import type { DatabaseDesignResult } from '#shared/records/database-design';

import { openDialog } from '../../../../kit/dialog/open-dialog';

export interface DatabaseDesignerData {
  readonly connection: DatabaseConnection;
  /** Whether a new database is designed, or one that has tables already. */
  readonly mode: 'create' | 'update';
  /** What to design at once. */
  readonly prompt?: string;
  /** Hears at once when the user allows changes, which stays so whatever is added. */
  readonly onWritable?: (connection: DatabaseConnection) => void;
}

/** Resolves with what was added to the database, or with nothing when nothing was. */
export async function openDatabaseDesigner(
  dialog: Dialog,
  data: DatabaseDesignerData,
): Promise<DatabaseDesignResult | undefined> {
  const { DatabaseDesignerDialogComponent } = await import('./database-designer');
  return openDialog<DatabaseDesignResult>(dialog, DatabaseDesignerDialogComponent, {
    data,
    autoFocus: 'textarea',
    ariaLabel: `${data.mode === 'create' ? 'Design' : 'Update'} this database with AI`,
  });
}

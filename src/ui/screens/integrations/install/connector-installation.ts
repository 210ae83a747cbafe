/*
 * Runs one installation of connectors from start to end: it loads the install dialog on demand,
 * waits for the connectors that the dialog closes with, announces them in a toast and refreshes
 * the list. A single connector then opens in the editor at its sign-in, while several leave the
 * user in the list.
 */
import { Dialog } from '@angular/cdk/dialog';
import { Injectable, inject } from '@angular/core';

import type { ApiIntegration } from '#shared/records/integration';

import { openDialog } from '../../../kit/dialog/open-dialog';
import { ToastService } from '../../../services/toast';
import { ConnectorEditor } from '../editor/connector-editor';
import { ApiConnectorList } from '../list/api-connector-list';

/** Brings connectors in that others have made. */
@Injectable()
export class ConnectorInstallation {
  private readonly dialog = inject(Dialog);
  private readonly toasts = inject(ToastService);
  private readonly editor = inject(ConnectorEditor);
  private readonly list = inject(ApiConnectorList);

  async start(): Promise<void> {
    const { InstallDialogComponent } = await import('./install-dialog');
    const installed = await openDialog<readonly ApiIntegration[]>(
      this.dialog,
      InstallDialogComponent,
      { ariaLabel: 'Install connectors', disableClose: false },
    );
    // Undefined and an empty list both leave first unset, so nothing is announced or refreshed.
    const [first, ...others] = installed ?? [];
    if (!first) return;
    this.toasts.success(
      others.length > 0 ? `${others.length + 1} connectors installed` : 'Connector installed',
      'Sign in to use what needs an account.',
    );
    await this.list.refresh();
    if (others.length === 0) await this.editor.openInstead(first, 'auth');
  }
}

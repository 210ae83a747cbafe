/*
 * Runs the open app or prepares it for the marketplace, each through a dialog. Both begin with the
 * id selected in OpenApp and look up its record in AppStore, and both end quietly when there is
 * none. Only publishing also reads the draft.
 */
import { Dialog } from '@angular/cdk/dialog';
import { Injectable, inject } from '@angular/core';

import { IPC } from '#shared/channels';

import type { PublishDialogData } from '../../../kit/marketplace/publish-dialog';
import { openDialog } from '../../../kit/dialog/open-dialog';
import { AppStore } from '../../../services/app-store';
import { failureText } from '../../../services/failure-text';
import { IpcClient } from '../../../services/ipc-client';
import { ToastService } from '../../../services/toast';
import { openAppRunDialog } from '../run/open-app-run-dialog';
import { OpenApp } from './open-app';

/** What the header offers for the open app, each in a dialog of its own. */
@Injectable()
export class AppActions {
  private readonly open = inject(OpenApp);
  private readonly store = inject(AppStore);
  private readonly ipc = inject(IpcClient);
  private readonly dialog = inject(Dialog);
  private readonly toasts = inject(ToastService);

  /** The app as it is stored. */
  async run(): Promise<void> {
    const app = this.storedApp();
    if (app) await openAppRunDialog(this.dialog, app);
  }

  async publishToMarketplace(): Promise<void> {
    const app = this.storedApp();
    // Taken before the bundle is requested, so the dialog shows the name and description from the
    // moment of the click.
    const draft = this.open.draft();
    if (!app || !draft) return;
    try {
      const bundle = await this.ipc.invoke(IPC.apps.marketplaceBundle, { id: app.id });
      // The dialog's code is loaded when somebody publishes. The import stands inside the `try`,
      // so a failed load ends in the same toast as a failed bundle.
      const { PublishToMarketplaceDialogComponent } =
        await import('../../../kit/marketplace/publish-dialog');
      await openDialog(this.dialog, PublishToMarketplaceDialogComponent, {
        ariaLabel: 'Publish app to marketplace',
        data: {
          type: 'APP',
          name: draft.name,
          description: draft.description,
          payloadJson: String(bundle),
          resourceId: app.id,
        } satisfies PublishDialogData,
      });
    } catch (error) {
      this.toasts.error(failureText(error, 'Could not prepare the app bundle for Marketplace.'));
    }
  }

  /**
   * Undefined when no record in the store has the selected id, as for a new app, whose id is null.
   */
  private storedApp() {
    const id = this.open.selectedId();
    return this.store.apps().find((app) => app.id === id);
  }
}

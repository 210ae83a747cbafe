/*
 * Opens the details of an item and carries an installation through to its end. An install started
 * from the dialog takes the same path as one started elsewhere: install, tell the result in
 * toasts, mark the item in the catalogue, then navigate to what was created. The flag `hasLeft` is
 * shared between the destroy hook and that path, because an installation can outlast the screen.
 * It holds back the navigation but not the toasts.
 */
import { Dialog, type DialogRef } from '@angular/cdk/dialog';
import { DestroyRef, Injectable, inject } from '@angular/core';
import { Router } from '@angular/router';

import type { MarketplaceInstallResult, MarketplaceItem } from '#shared/records/marketplace';

import { Catalogue } from '../../kit/marketplace/catalogue';
import { ItemInstallation } from '../../kit/marketplace/item-installation';
import { typeName } from '../../kit/marketplace/item-types';
import { failureText } from '../../services/failure-text';
import { marketplaceInstallRoute } from '../../services/marketplace-view';
import { ToastService } from '../../services/toast';
import { type ItemDetails, MarketplaceItemDetailsDialogComponent } from './item-details-dialog';

/** Takes the user to an item: to its details, and to what it became once it is installed. */
@Injectable()
export class ItemVisits {
  private readonly catalogue = inject(Catalogue);
  private readonly installation = inject(ItemInstallation);
  private readonly toasts = inject(ToastService);
  private readonly dialog = inject(Dialog);
  private readonly router = inject(Router);
  /**
   * The dialog opened last, kept so that it can be closed together with the screen.
   */
  private details: DialogRef<void> | undefined;
  /**
   * Set once when the injector that owns this service is destroyed, and not reset after that.
   */
  private hasLeft = false;

  /**
   * The dialog is attached outside the screen's own elements, so leaving the screen would not take
   * it away without the explicit close.
   */
  constructor() {
    inject(DestroyRef).onDestroy(() => {
      this.hasLeft = true;
      this.details?.close();
    });
  }

  open(item: MarketplaceItem): void {
    const data: ItemDetails = {
      item,
      installing: this.installation.running,
      // A closure over the item, so the dialog can start the installation without knowing this
      // service. The `void` marks the promise as deliberately not awaited.
      install: () => void this.install(item),
    };
    this.details = this.dialog.open<void>(MarketplaceItemDetailsDialogComponent, {
      data,
      ariaLabel: item.name,
      disableClose: false,
    });
  }

  /**
   * Without a result it ends quietly: no success is told, nothing is marked and nobody is moved. A
   * cancelled installation ends this way.
   */
  async install(item: MarketplaceItem): Promise<void> {
    const result = await this.installation.install(item);
    if (!result) return;
    // Telling and marking come before the check for having left, since the installation is real
    // whether or not the user is still here.
    this.tell(item, result);
    this.catalogue.markInstalled(item, result);
    // Whoever has gone on with something else is not called away from it.
    if (this.hasLeft) return;
    // For example, workflow W1 with its secrets still missing leads to /workflows/W1/edit with
    // tab=secrets. Working out the route and going there share one catch, so a failure in either
    // ends in a toast.
    try {
      const { commands, queryParams } = marketplaceInstallRoute(
        result.type,
        result.id,
        result.secretsConfigured,
      );
      await this.router.navigate(commands, { queryParams });
    } catch (error) {
      this.toasts.error(failureText(error, `Failed to install ${item.name}`));
    }
  }

  /**
   * Shows one toast for the outcome and, if needed, a second for the secrets. `alreadyInstalled`
   * is tested first and so wins over `updated`.
   */
  private tell({ name, type }: MarketplaceItem, result: MarketplaceInstallResult): void {
    const { alreadyInstalled, updated, version = 'the latest release' } = result;
    if (alreadyInstalled) {
      this.toasts.info(`'${name}' is already installed and up to date.`);
    } else if (updated) {
      this.toasts.success(
        `'${name}' updated safely to ${version}. The installation receipt changed only after validation and local installation succeeded.`,
      );
    } else this.toasts.success(`${typeName(type)} '${name}' installed successfully.`);

    const { secretsConfigured, requiredSecrets: secrets = [] } = result;
    // The comparison with false is strict: a result that leaves `secretsConfigured` out gives no
    // warning, and neither does an empty list of secrets.
    if (secretsConfigured === false && secrets.length > 0) {
      const what = secrets.length === 1 ? 'a secret' : 'secrets';
      this.toasts.warning(
        `'${name}' needs ${what} configured before it can run: ${secrets.join(', ')}.`,
      );
    }
  }
}

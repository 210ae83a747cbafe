import { Injectable, inject, signal } from '@angular/core';

import {
  INSTALLATION_CANCELLED,
  type MarketplaceInstallResult,
  type MarketplaceItem,
} from '#shared/records/marketplace';

import { failureText } from '../../services/failure-text';
import { IpcError } from '../../services/ipc-client';
import { ToastService } from '../../services/toast';
import { MarketplaceService } from './marketplace';

/** Installs one item at a time, and says why when it can't. */
@Injectable()
export class ItemInstallation {
  private readonly marketplace = inject(MarketplaceService);
  private readonly toasts = inject(ToastService);

  /** The id of the item that is being installed. */
  readonly running = signal<string | null>(null);

  /** Resolves with nothing when the item was not installed. */
  async install({ id, name }: MarketplaceItem): Promise<MarketplaceInstallResult | undefined> {
    if (this.running() !== null) return undefined;
    this.running.set(id);
    try {
      return await this.marketplace.install(id);
    } catch (error) {
      // Whoever says no to what an item can do needs no message about it.
      const isCancelled = error instanceof IpcError && error.code === INSTALLATION_CANCELLED;
      if (!isCancelled) this.toasts.error(failureText(error, `Could not install ${name}.`));
      return undefined;
    } finally {
      this.running.set(null);
    }
  }
}

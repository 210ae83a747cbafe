/*
 * Lets the user pick a connector file, shows in words what it would install, and installs it on
 * request. Reading sends the file's text over IPC for a review; installing sends the same text
 * again with the digest and key fingerprint of that review. Review and consent are cleared
 * whenever another file is read, and the kept text changes only together with the review. The
 * dialog closes with the installed connectors and stays open on a failure.
 */
import { DialogRef } from '@angular/cdk/dialog';
import { Component, computed, inject, signal } from '@angular/core';

import { IPC } from '#shared/channels';
import type { ApiIntegration } from '#shared/records/integration';

import { FileIntakeDirective } from '../../../kit/composer/attachments/file-intake';
import { IconComponent } from '../../../kit/icon/icon';
import { IconButtonComponent } from '../../../kit/icon/icon-button';
import { failureText } from '../../../services/failure-text';
import { IpcClient } from '../../../services/ipc-client';
import { LatestRequest } from '../../../services/latest-request';
import {
  type PackageReview,
  describeConnector,
  describeRegistry,
  isRegistryText,
} from './package-review';

/**
 * 5,242,880 bytes; a file of exactly this size is still read.
 */
const MAX_BYTES = 5 * 1024 * 1024;

/** Installs connectors from a file, once the user has seen what they may do. Closes with them. */
@Component({
  selector: 'qx-install-dialog',
  imports: [FileIntakeDirective, IconButtonComponent, IconComponent],
  host: { class: 'qx-dialog' },
  templateUrl: './install-dialog.html',
  styleUrl: './install-dialog.css',
})
export class InstallDialogComponent {
  protected readonly dialog = inject<DialogRef<readonly ApiIntegration[]>>(DialogRef);
  private readonly ipc = inject(IpcClient);
  private readonly request = new LatestRequest();

  /**
   * The text that the shown review belongs to, since send hands it over with that review's digest.
   */
  private text = '';
  protected readonly review = signal<PackageReview | undefined>(undefined);
  protected readonly trusts = signal(false);
  protected readonly busy = signal(false);
  protected readonly error = signal('');

  /** Another key than before may be a stranger's: nobody installs that by a mere click. */
  protected readonly canInstall = computed(() => {
    const review = this.review();
    // True without a review as well, which is why the result below also asks for one. With
    // 'untrusted-key-changed' it turns true only once trusts is set.
    const isSure = review?.trust !== 'untrusted-key-changed' || this.trusts();
    return review !== undefined && !review.obstacle && isSure && !this.busy();
  });

  protected async read(file: File | undefined): Promise<void> {
    if (!file || this.busy()) return;
    // Reading does not set busy, so a second file can be chosen meanwhile; the review of the first
    // is then dropped, and so is its error.
    const isLatest = this.request.begin();
    this.error.set('');
    this.review.set(undefined);
    this.trusts.set(false);
    try {
      if (file.size > MAX_BYTES) throw new Error('This file is larger than 5 MB.');
      const text = await file.text();
      const review = await this.ask(text);
      if (!isLatest()) return;
      this.text = text;
      this.review.set(review);
    } catch (error) {
      if (isLatest()) this.error.set(failureText(error, 'This file cannot be read.'));
    }
  }

  protected async install(): Promise<void> {
    const review = this.review();
    // Asked again here, so that a click that comes too early sends nothing. As busy is part of
    // canInstall, a second click during an installation ends here too.
    if (!review || !this.canInstall()) return;
    this.busy.set(true);
    this.error.set('');
    try {
      // Closes only after the installation has succeeded; a failure leaves the review in place for
      // another try.
      this.dialog.close(await this.send(review));
    } catch (error) {
      this.error.set(failureText(error, 'Nothing was installed. Try again.'));
    } finally {
      this.busy.set(false);
    }
  }

  private async ask(text: string): Promise<PackageReview> {
    return isRegistryText(text)
      ? describeRegistry(
          await this.ipc.invoke(IPC.integrations.reviewConnectorRegistry, { registryText: text }),
        )
      : describeConnector(
          await this.ipc.invoke(IPC.integrations.reviewConnector, { manifestText: text }),
        );
  }

  private async send(review: PackageReview): Promise<readonly ApiIntegration[]> {
    const { isRegistry, digest: expectedDigest, fingerprint } = review;
    if (isRegistry) {
      return this.ipc.invoke(IPC.integrations.installConnectorRegistry, {
        registryText: this.text,
        expectedDigest,
        expectedRegistryFingerprint: fingerprint ?? '',
        trustRegistry: this.trusts(),
      });
    }
    const installed = await this.ipc.invoke(IPC.integrations.installConnector, {
      manifestText: this.text,
      expectedDigest,
      expectedPublisherFingerprint: fingerprint,
      trustPublisher: this.trusts(),
    });
    // Wrapped in a list, so that the dialog closes with the same shape for one connector as for a
    // registry.
    return [installed];
  }
}

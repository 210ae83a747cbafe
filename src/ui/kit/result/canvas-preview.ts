import { Service, inject } from '@angular/core';
import { DomSanitizer, type SafeResourceUrl } from '@angular/platform-browser';

import { IPC } from '#shared/channels';
import { pageAddress } from '#shared/page-address';

import { IpcClient } from '../../services/ipc-client';

/** Gives pages an address of an origin of their own, where frames can show them. */
@Service()
export class CanvasPreviewService {
  readonly #ipc = inject(IpcClient);
  readonly #sanitizer = inject(DomSanitizer);

  readonly isAvailable = !this.#ipc.isBrowserMode;

  /**
   * Publishes a page, again under its id. Undefined when that is not possible. The address leads to
   * the element with the id `startAt`.
   */
  async publish(
    html: string,
    { id, startAt = '', isClosed }: { id?: string; startAt?: string; isClosed?: boolean } = {},
  ): Promise<{ id: string; url: SafeResourceUrl } | undefined> {
    if (!this.isAvailable || !html) return undefined;
    try {
      const published = await this.#ipc.invoke(IPC.canvas.createPreview, { html, id, isClosed });
      if (!published?.url) return undefined;
      const address = pageAddress(published.url) + (startAt && `#${startAt}`);
      const url = this.#sanitizer.bypassSecurityTrustResourceUrl(address);
      return { id: published.id, url };
    } catch {
      // The frame then shows the page without an address.
      return undefined;
    }
  }
}

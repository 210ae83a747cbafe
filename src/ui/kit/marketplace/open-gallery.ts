/*
 * Makes a button open the gallery for one type and passes on what was installed there. The
 * directive awaits the gallery's result and emits it, so the list beside the button knows when to
 * load again.
 */
import { DestroyRef, Directive, inject, input, output } from '@angular/core';

import type { MarketplaceItemType } from '#shared/records/marketplace';

import { type InstalledFromGallery, MarketplaceGalleryService } from './marketplace-gallery';

/** A button beside a list that installs more of its kind: `<button qxGallery="APP" (installed)="…">`. */
@Directive({
  selector: 'button[qxGallery]',
  host: { '(click)': 'open()' },
})
export class OpenGalleryDirective {
  readonly type = input.required<MarketplaceItemType>({ alias: 'qxGallery' });
  readonly galleryTitle = input<string>();
  readonly installed = output<InstalledFromGallery>();

  private readonly gallery = inject(MarketplaceGalleryService);
  private readonly owner = inject(DestroyRef);

  protected async open(): Promise<void> {
    const title = this.galleryTitle();
    const installed = await this.gallery.open(this.type(), title ? { title } : {});
    // The gallery resolves with undefined when nothing was installed. The button may also be gone
    // by the time an installation ends, and emitting from a destroyed directive throws.
    if (installed && !this.owner.destroyed) this.installed.emit(installed);
  }
}

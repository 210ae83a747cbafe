/*
 * The content of a dialog that shows one attachment as a picture, under a header with its name,
 * measures and file size. It loads nothing itself: the opener passes the attachment as dialog
 * data, and Close ends the dialog without a result. Measures and size are left out when they are
 * missing or zero.
 */
import { DIALOG_DATA, DialogRef } from '@angular/cdk/dialog';
import { Component, inject } from '@angular/core';

import { formatBytes } from '#shared/text/byte-size';

import type { ComposerAttachment } from '../composer/attachments/composer-attachment';
import { IconButtonComponent } from '../icon/icon-button';

/** A picture of the chat in its own size. */
@Component({
  selector: 'qx-image-preview',
  imports: [IconButtonComponent],
  host: { class: 'qx-dialog' },
  template: `
    <header class="qx-dialog-header">
      <div>
        <h2>{{ image.name }}</h2>
        <p>
          @if (image.width && image.height) {
            <span>{{ image.width }} × {{ image.height }}</span>
          }
          @if (image.size) {
            <span>{{ sizeOf(image.size) }}</span>
          }
        </p>
      </div>
      <button qxIconButton="x" label="Close" cdkFocusInitial (click)="dialog.close()"></button>
    </header>
    <img [src]="image.previewUrl" [alt]="image.name" />
  `,
  styles: `
    :host {
      width: auto;
      min-width: min(20rem, 90vw);
    }

    h2 {
      overflow: hidden;
      text-overflow: ellipsis;
      white-space: nowrap;
    }

    p {
      display: flex;
      gap: var(--qx-space-3);
    }

    img {
      align-self: center;
      min-height: 0;
      margin-bottom: var(--qx-space-4);
      max-width: 100%;
      object-fit: contain;
    }
  `,
})
export class ImagePreviewComponent {
  /**
   * Has to be an attachment with a previewUrl, since the template binds it without a check.
   * AttachmentTilesComponent opens the dialog only for such files.
   */
  protected readonly image = inject<ComposerAttachment>(DIALOG_DATA);
  protected readonly dialog = inject(DialogRef);
  /**
   * Under a name of its own for the template, which cannot call an import directly.
   */
  protected readonly sizeOf = formatBytes;
}

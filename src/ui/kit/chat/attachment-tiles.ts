/*
 * Lists the attachments of a prompt as tiles: a thumbnail where there is a preview URL, else an
 * icon with name and size. The wire records are converted once into the composer's form, which the
 * template, the title and the preview dialog all read. Whether previewUrl is set decides
 * everything about a tile: its look, its aria-disabled state, its place in the order, and whether
 * a click opens the picture.
 */
import { Dialog } from '@angular/cdk/dialog';
import { Component, computed, inject, input } from '@angular/core';

import type { Attachment } from '#shared/records/attachment';
import { formatBytes } from '#shared/text/byte-size';

import {
  type ComposerAttachment,
  fromWireAttachment,
} from '../composer/attachments/composer-attachment';
import { IconComponent } from '../icon/icon';
import { ImagePreviewComponent } from './image-preview';

/** The files that went with a prompt. Pictures open. */
@Component({
  selector: 'qx-attachment-tiles',
  imports: [IconComponent],
  template: `
    @for (file of files(); track file.id) {
      <button
        type="button"
        [title]="titleOf(file)"
        [attr.aria-disabled]="!file.previewUrl || null"
        (click)="open(file)"
      >
        @if (file.previewUrl; as url) {
          <img decoding="async" [alt]="file.name" [src]="url" />
        } @else {
          <qx-icon name="file" [size]="15" />
          <span class="name">{{ file.name }}</span>
          <small>{{ formatBytes(file.size) }}</small>
        }
      </button>
    }
  `,
  styles: `
    :host {
      display: flex;
      flex-wrap: wrap;
      align-items: end;
      gap: var(--qx-space-2);
    }

    button {
      display: inline-flex;
      align-items: center;
      gap: var(--qx-space-2);
      max-width: 100%;
      min-height: 2rem;
      padding: 0;
      border: 0;
      border-radius: var(--qx-radius-small);
      background: var(--qx-surface-3);
      font-size: var(--qx-type-small);
      cursor: pointer;
    }

    /* Pictures come first, so that each kind has rows of its own. */
    [aria-disabled] {
      order: 1;
      padding-inline: var(--qx-space-2);
      cursor: default;
    }

    img {
      width: 5rem;
      height: 5rem;
      border-radius: inherit;
      outline: 1px solid var(--qx-border);
      outline-offset: -1px;
      object-fit: cover;
    }

    .name {
      overflow: hidden;
      text-overflow: ellipsis;
      white-space: nowrap;
    }

    small {
      flex: none;
      color: var(--qx-text-muted);
      font-size: var(--qx-type-micro);
    }
  `,
})
export class AttachmentTilesComponent {
  private readonly dialog = inject(Dialog);

  readonly attachments = input.required<readonly Attachment[]>();
  /**
   * Converted again only when the input changes. The template tracks the tiles by id, so those
   * whose id stays keep their elements.
   */
  protected readonly files = computed(() => this.attachments().map(fromWireAttachment));

  /**
   * A template reaches only members of its component, so the imported function needs a field.
   */
  protected readonly formatBytes = formatBytes;

  /**
   * The size is added only when both measures are known and not zero: "View plan.png (800×600)",
   * otherwise just "View plan.png".
   */
  protected titleOf({ name, width, height }: ComposerAttachment): string {
    return `View ${name}${width && height ? ` (${width}×${height})` : ''}`;
  }

  protected open(file: ComposerAttachment): void {
    // aria-disabled only announces the state and leaves the button clickable, so a tile without a
    // picture has to be stopped here.
    if (!file.previewUrl) return;
    // The dialog gets the converted file itself as its data. The selector for autoFocus matches
    // the Close button of the preview, which has that attribute, so the keyboard starts there.
    this.dialog.open(ImagePreviewComponent, {
      data: file,
      ariaLabel: file.name,
      disableClose: false,
      autoFocus: '[cdkFocusInitial]',
    });
  }
}

/*
 * Shows attachments as chips with a button to remove each. The list belongs to the parent: a click
 * only reports the attachment, and its chip goes once the parent passes a list without it. Chips
 * are tracked by id, so ids must be unique within the list.
 */
import { Component, input, output } from '@angular/core';

import { IconComponent } from '../../icon/icon';
import { IconButtonComponent } from '../../icon/icon-button';
import { attachmentLabel } from './attachment-label';
import type { ComposerAttachment } from './composer-attachment';

/** The files of a prompt. */
@Component({
  selector: 'qx-attachment-chips',
  imports: [IconButtonComponent, IconComponent],
  template: `
    <ul aria-label="Attachments">
      @for (attachment of attachments(); track attachment.id) {
        <li #chip class="chip" [title]="attachment.name">
          @if (attachment.previewUrl; as url) {
            <img alt="" decoding="async" [src]="url" />
          } @else {
            <qx-icon [name]="attachment.kind === 'image' ? 'eye' : 'file'" [size]="15" />
          }
          <span class="text">
            <span class="name">{{ attachment.name }}</span>
            <span class="about">{{ labelOf(attachment) }}</span>
          </span>
          <button
            qxIconButton="x"
            [label]="'Remove ' + attachment.name"
            small
            (click)="drop(attachment, chip)"
          ></button>
        </li>
      }
    </ul>
  `,
  styleUrls: ['../chips.css', './attachment-chips.css'],
})
export class AttachmentChipsComponent {
  readonly attachments = input.required<readonly ComposerAttachment[]>();
  readonly remove = output<ComposerAttachment>();

  /**
   * A template reaches only members of its class, so the imported function needs a field.
   */
  protected readonly labelOf = attachmentLabel;

  protected drop(attachment: ComposerAttachment, chip: HTMLElement): void {
    // The focus goes on to the next file before its button is gone.
    const neighbour = chip.nextElementSibling ?? chip.previousElementSibling;
    // Of the files a, b and c, removing b focuses the button of c, and removing c that of b. A
    // sole chip has no neighbour, and the focus isn't moved.
    neighbour?.querySelector('button')?.focus();
    this.remove.emit(attachment);
  }
}

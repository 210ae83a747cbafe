/*
 * Shows one folder as a chip with its short name and a button to remove it. It keeps no state of
 * its own: the parent passes the path in, and a click merely emits, so the chip stays until the
 * parent acts.
 */
import { Component, computed, input, output } from '@angular/core';

import { IconComponent } from '../../../kit/icon/icon';
import { IconButtonComponent } from '../../../kit/icon/icon-button';
import { baseName } from '../../workspace/base-name';

/** The folder that the assistant looks into. */
@Component({
  selector: 'qx-folder-chip',
  imports: [IconButtonComponent, IconComponent],
  template: `
    <qx-icon name="folder" [size]="15" />
    <strong [title]="path()">{{ name() }}</strong>
    <span>The assistant sees its structure and key files</span>
    <button
      qxIconButton="x"
      small
      [label]="'Remove the folder ' + name()"
      (click)="remove.emit()"
    ></button>
  `,
  styles: `
    :host {
      display: flex;
      gap: var(--qx-space-2);
      align-items: center;
      color: var(--qx-text-muted);
      font-size: var(--qx-type-small);
    }

    qx-icon {
      flex: none;
      margin-inline-start: var(--qx-space-2);
    }

    strong {
      overflow: hidden;
      color: var(--qx-text);
      font-weight: 600;
      text-overflow: ellipsis;
      white-space: nowrap;
    }

    span {
      flex: 0 1000 auto;
      overflow: hidden;
      text-overflow: ellipsis;
      white-space: nowrap;
    }
  `,
})
export class FolderChipComponent {
  /**
   * The whole path is the tooltip of the name, which may be cut off when space is short.
   */
  readonly path = input.required<string>();
  /**
   * Carries no value, as the parent knows which path it has passed in.
   */
  readonly remove = output();
  protected readonly name = computed(() => baseName(this.path()));
}

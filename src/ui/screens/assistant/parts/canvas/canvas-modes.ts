/*
 * Draws one button per view mode and writes the choice to the CanvasDocument provided further up.
 * It keeps no state: the pressed button is read from the same signal, so a mode set elsewhere
 * shows here too.
 */
import { Component, computed, inject } from '@angular/core';

import { IconComponent } from '../../../../kit/icon/icon';
import { CanvasDocument } from './canvas-document';

/** Chooses what a canvas shows. */
@Component({
  selector: 'qx-canvas-modes',
  imports: [IconComponent],
  host: { role: 'group', 'aria-label': 'View Mode' },
  template: `
    @for (mode of modes(); track mode.id) {
      <button
        type="button"
        class="qx-button qx-button-ghost qx-button-small"
        [attr.aria-label]="mode.label"
        [title]="mode.tooltip"
        [attr.aria-pressed]="canvas.mode() === mode.id"
        (click)="canvas.setMode(mode.id)"
      >
        <qx-icon [name]="mode.icon" [size]="13" /><span class="label">{{ mode.label }}</span>
      </button>
    }
  `,
  styles: `
    :host {
      display: flex;
    }

    @container canvas (width < 34rem) {
      .label {
        display: none;
      }
    }
  `,
})
export class CanvasModesComponent {
  protected readonly canvas = inject(CanvasDocument);
  /**
   * Computed because the second label follows the type of the artifact: "Markdown" for a text,
   * "Code" for a page. The constant type keeps the ids narrow enough for setMode.
   */
  protected readonly modes = computed(
    () =>
      [
        { id: 'preview', label: 'Preview', tooltip: 'Live Preview', icon: 'eye' },
        {
          id: 'code',
          label: this.canvas.sourceModeLabel(),
          tooltip: 'Edit Code',
          icon: 'edit',
        },
        { id: 'split', label: 'Split', tooltip: 'Split View', icon: 'columns' },
      ] as const,
  );
}

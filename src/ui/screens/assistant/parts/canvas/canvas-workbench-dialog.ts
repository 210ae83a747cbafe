/*
 * Edits a canvas in a CanvasDocument of its own, filled from the state that the opener passes as
 * dialog data. Changes stay in this copy until minimize closes the dialog with the code as its
 * result; mode and device are not handed back.
 */
import { DIALOG_DATA, DialogRef } from '@angular/cdk/dialog';
import { Component, inject } from '@angular/core';

import { IconComponent } from '../../../../kit/icon/icon';
import { CanvasDocument, type CanvasState } from './canvas-document';
import { CanvasModesComponent } from './canvas-modes';
import { CanvasToolsComponent } from './canvas-tools';
import { CanvasWorkAreaComponent } from './canvas-work-area';

/** A canvas over the whole window. However it is left, it closes with the text. */
@Component({
  selector: 'qx-canvas-workbench-dialog',
  imports: [CanvasModesComponent, CanvasToolsComponent, CanvasWorkAreaComponent, IconComponent],
  providers: [CanvasDocument],
  host: { class: 'qx-dialog' },
  templateUrl: './canvas-workbench-dialog.html',
  styleUrl: './canvas-workbench-dialog.css',
})
export class CanvasWorkbenchDialogComponent {
  protected readonly canvas = inject(CanvasDocument);
  private readonly dialog = inject<DialogRef<string>>(DialogRef);

  protected readonly devices = [
    { id: 'responsive', label: 'Fluid' },
    { id: 'desktop', label: 'Desktop' },
    { id: 'tablet', label: 'Tablet' },
    { id: 'mobile', label: 'Mobile' },
  ] as const;

  constructor() {
    this.canvas.open(inject<CanvasState>(DIALOG_DATA));
    // The dialog's own way of closing on a backdrop click or Escape gives no result, so both are
    // led through minimize.
    this.dialog.backdropClick.subscribe(() => this.minimize());
    // An Escape that something inside has already used, or that ends the composing of a character,
    // must not close the window.
    this.dialog.keydownEvents.subscribe(({ key, defaultPrevented, isComposing }) => {
      if (key === 'Escape' && !defaultPrevented && !isComposing) this.minimize();
    });
  }

  protected minimize(): void {
    // The editor tells what was typed last when it loses the focus.
    if (document.activeElement instanceof HTMLElement) document.activeElement.blur();
    // Blur runs its listeners before it returns, so the last input is already in the signal when
    // it is read here.
    this.dialog.close(this.canvas.code());
  }
}

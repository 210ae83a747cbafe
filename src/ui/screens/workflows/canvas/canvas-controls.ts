/*
 * Draws a toolbar for history and zoom, and beside it a group of buttons that move the view. Undo
 * and redo go straight to the editing service, zoom and pan to the canvas view, and the buttons
 * are enabled and the percentage shown from the signals of these two. The component keeps no state
 * of its own. Resetting is the one action it hands on, as an event to its parent.
 */
import { Component, computed, inject, output } from '@angular/core';

import { IconButtonComponent } from '../../../kit/icon/icon-button';
import { WorkflowEditing } from '../editing/workflow-editing';
import { CanvasView } from './canvas-view';

/** Undo, zoom and pan, for who has no wheel or keys at hand. */
@Component({
  selector: 'qx-canvas-controls',
  imports: [IconButtonComponent],
  // The focus stays on the canvas, and with it the keys.
  host: { '(mousedown)': '$event.preventDefault()' },
  template: `
    <div role="toolbar" aria-label="View and history">
      <button
        qxIconButton="undo"
        label="Undo"
        small
        [size]="16"
        [disabled]="!editing.canUndo()"
        (click)="editing.undo()"
      ></button>
      <button
        class="redo"
        qxIconButton="undo"
        label="Redo"
        small
        [size]="16"
        [disabled]="!editing.canRedo()"
        (click)="editing.redo()"
      ></button>
      <button
        qxIconButton="minus"
        label="Zoom out"
        small
        [size]="16"
        (click)="view.zoomOut()"
      ></button>
      <output aria-label="Zoom">{{ percent() }}%</output>
      <button
        qxIconButton="plus"
        label="Zoom in"
        small
        [size]="16"
        (click)="view.zoomIn()"
      ></button>
      <button
        qxIconButton="maximize"
        label="Reset view"
        small
        [size]="16"
        (click)="resetView.emit()"
      ></button>
    </div>
    <div role="group" aria-label="Move the view">
      @for (move of moves; track move.label) {
        <button
          small
          [qxIconButton]="move.icon"
          [label]="move.label"
          (click)="move.by ? view.panDir(move.by[0], move.by[1]) : resetView.emit()"
        ></button>
      }
    </div>
  `,
  styles: `
    :host {
      anchor-name: --qx-canvas-controls;
      display: flex;
      align-items: stretch;
      border: 1px solid var(--qx-border);
      border-radius: var(--qx-radius-large);
      background: var(--qx-surface);
      box-shadow: var(--qx-shadow-medium);
    }

    div {
      display: flex;
      align-items: center;
      padding: 3px;
    }

    div + div {
      border-inline-start: 1px solid var(--qx-border);
    }

    .redo {
      transform: scaleX(-1);
    }

    output {
      min-width: 2.75rem;
      color: var(--qx-text-muted);
      font-size: var(--qx-type-small);
      font-variant-numeric: tabular-nums;
      text-align: center;
    }
  `,
})
export class CanvasControlsComponent {
  protected readonly editing = inject(WorkflowEditing);
  protected readonly view = inject(CanvasView);

  /**
   * Sent by two buttons, the one in the toolbar and the middle one of the moves. Nothing here
   * changes the view for it, so the parent has to listen.
   */
  readonly resetView = output();

  /**
   * Rounded because the product of a fraction is seldom exact: 0.55 times 100 gives
   * 55.00000000000001, and is shown as 55.
   */
  protected readonly percent = computed(() => Math.round(this.view.zoom() * 100));
  /**
   * Shown in this order, with the label as the key, so labels must stay unique. The numbers in
   * `by` shift the drawing and not the view: to look further left, the drawing goes 50 to the
   * right. An entry without `by` asks for a reset instead. `as const` keeps the pairs as tuples
   * and the icons as literal names for the template.
   */
  protected readonly moves = [
    { icon: 'chevron-left', label: 'Pan left', by: [50, 0] },
    { icon: 'chevron-up', label: 'Pan up', by: [0, 50] },
    { icon: 'target', label: 'Back to the start', by: undefined },
    { icon: 'chevron-down', label: 'Pan down', by: [0, -50] },
    { icon: 'chevron-right', label: 'Pan right', by: [-50, 0] },
  ] as const;
}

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
    <div class="bar" role="toolbar" aria-label="View and history">
      <button
        qxIconButton="undo"
        label="Undo"
        [size]="16"
        [disabled]="!editing.canUndo()"
        (click)="editing.undo()"
      ></button>
      <button
        class="redo"
        qxIconButton="undo"
        label="Redo"
        [size]="16"
        [disabled]="!editing.canRedo()"
        (click)="editing.redo()"
      ></button>
      <hr />
      <button qxIconButton="minus" label="Zoom out" [size]="16" (click)="view.zoomOut()"></button>
      <output aria-label="Zoom">{{ percent() }}%</output>
      <button qxIconButton="plus" label="Zoom in" [size]="16" (click)="view.zoomIn()"></button>
      <button
        qxIconButton="maximize"
        label="Reset view"
        [size]="16"
        (click)="resetView.emit()"
      ></button>
    </div>
    <div class="pad" role="group" aria-label="Move the view">
      @for (move of moves; track move.label) {
        <button
          small
          [qxIconButton]="move.icon"
          [label]="move.label"
          [style.grid-area]="move.place"
          (click)="view.panDir(move.by[0], move.by[1])"
        ></button>
      }
      <button
        qxIconButton="target"
        small
        label="Back to the start"
        style="grid-area: 2 / 2"
        (click)="resetView.emit()"
      ></button>
    </div>
  `,
  styles: `
    :host {
      display: flex;
      flex-direction: column-reverse;
      align-items: flex-start;
      gap: var(--qx-space-2);
      pointer-events: none;
    }

    .bar,
    .pad {
      pointer-events: auto;
      border: 1px solid var(--qx-border);
      background: var(--qx-surface);
      box-shadow: var(--qx-shadow-medium);
    }

    .bar {
      display: flex;
      align-items: center;
      padding: 3px;
      border-radius: 11px;
    }

    .redo {
      transform: scaleX(-1);
    }

    hr {
      height: 1.25rem;
      margin: 0 3px;
      border: 0;
      border-inline-start: 1px solid var(--qx-border);
    }

    output {
      min-width: 2.75rem;
      color: var(--qx-text-muted);
      font-size: var(--qx-type-small);
      font-variant-numeric: tabular-nums;
      text-align: center;
    }

    .pad {
      display: grid;
      padding: 3px;
      border-radius: 50%;
    }
  `,
})
export class CanvasControlsComponent {
  protected readonly editing = inject(WorkflowEditing);
  protected readonly view = inject(CanvasView);

  readonly resetView = output();

  protected readonly percent = computed(() => Math.round(this.view.zoom() * 100));
  protected readonly moves = [
    { icon: 'chevron-up', label: 'Pan up', by: [0, 50], place: '1 / 2' },
    { icon: 'chevron-left', label: 'Pan left', by: [50, 0], place: '2 / 1' },
    { icon: 'chevron-right', label: 'Pan right', by: [-50, 0], place: '2 / 3' },
    { icon: 'chevron-down', label: 'Pan down', by: [0, -50], place: '3 / 2' },
  ] as const;
}

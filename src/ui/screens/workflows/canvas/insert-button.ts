/*
 * Places a button at the controls of a drawn line and hands that line's edge to the step actions
 * when clicked. Texts and position are computed from the drawing and the edited workflow, so they
 * follow both. The host stops pointer presses from reaching the canvas around it, and keeps a
 * mouse press from moving the focus; focus that does arrive, as by keyboard, brings the button
 * into view.
 */
import { Component, computed, inject, input } from '@angular/core';

import { IconComponent } from '../../../kit/icon/icon';
import { WorkflowEditing } from '../editing/workflow-editing';
import { CanvasView } from './canvas-view';
import { type EdgeDrawing, boxAround } from './edge-drawing';
import { StepActions } from './step-actions';

/** Asks for a new step on a line, and says which way the line goes. */
@Component({
  selector: 'qx-insert-button',
  imports: [IconComponent],
  host: {
    '[class.is-first]': 'isEmpty()',
    '[class.is-dependency]': "drawing().edge.kind === 'dependency'",
    '[style.left.px]': 'drawing().controls.x',
    '[style.top.px]': 'drawing().controls.y',
    '(pointerdown)': '$event.stopPropagation()',
    '(mousedown)': '$event.preventDefault()',
    '(focusin)': 'reveal()',
  },
  template: `
    @if (text(); as text) {
      <span [title]="text">{{ text }}</span>
    }
    @if (isEmpty()) {
      <button type="button" class="qx-button qx-button-primary" (click)="insert()">
        <qx-icon name="plus" [size]="15" />Add the first step
      </button>
    } @else {
      <button
        type="button"
        class="plus"
        [title]="name()"
        [attr.aria-label]="name()"
        (click)="insert()"
      >
        <qx-icon name="plus" [size]="13" />
      </button>
    }
  `,
  styleUrl: './insert-button.css',
})
export class InsertButtonComponent {
  private readonly editing = inject(WorkflowEditing);
  private readonly view = inject(CanvasView);
  private readonly actions = inject(StepActions);

  readonly drawing = input.required<EdgeDrawing>();

  /**
   * With no step at all, the small plus gives way to a large button with its own wording.
   */
  protected readonly isEmpty = computed(() => this.editing.places().size === 0);
  /**
   * The trigger is not a step and has no place in the workflow, so a failed lookup is read as the
   * trigger.
   */
  private readonly source = computed(
    () => this.editing.places().get(this.drawing().edge.sourceId)?.step.name ?? 'the trigger',
  );
  protected readonly text = computed(() => {
    // A drawing without a path is a join and names the step it follows; on a line, an empty label
    // leaves the text out.
    const { d, label } = this.drawing();
    // Several containers can end at the same place.
    return d ? label : `After ${this.source()}`;
  });
  protected readonly name = computed(() => {
    const { branchLabel } = this.drawing().edge;
    // For a lane 'Else' of a step 'Check' this reads 'Insert a step after Check, Else', which
    // tells the buttons of one fork apart.
    return `Insert a step after ${this.source()}${branchLabel ? `, ${branchLabel}` : ''}`;
  });

  protected insert(): void {
    void this.actions.insertOn(this.drawing().edge);
  }

  protected reveal(): void {
    // Reveals the whole room of label and button, 112 by 28 around the point, not just the point.
    this.view.reveal(boxAround(this.drawing().controls));
  }
}

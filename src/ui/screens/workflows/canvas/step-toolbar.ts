/*
 * A row of buttons that act on one step: move, enable or disable, try, duplicate, edit and delete.
 * The buttons hold no state of their own. Each click goes to StepActions, while the labels,
 * pressed and disabled states are read back from the step input, from StepActions and from the ids
 * that CanvasView holds open. Delete skips a click whose detail is above 1, so the second half of
 * a double click cannot delete again, while a key press, with detail 0, still passes.
 */
import { Component, computed, inject, input } from '@angular/core';

import type { WorkflowStep } from '#shared/workflow/definition';

import { IconButtonComponent } from '../../../kit/icon/icon-button';
import { CanvasView } from './canvas-view';
import { StepActions } from './step-actions';

/** What can be done with a step, above its card. */
@Component({
  selector: 'qx-step-toolbar',
  imports: [IconButtonComponent],
  host: {
    class: 'qx-popover',
    role: 'toolbar',
    '[attr.aria-label]': '"Actions for " + step().name',
  },
  template: `
    @let item = step();
    <button
      qxIconButton="arrow-up"
      small
      label="Move up"
      [disabled]="!canMoveUp()"
      (click)="actions.moveStep(item.id, -1)"
    ></button>
    <button
      qxIconButton="arrow-down"
      small
      label="Move down"
      [disabled]="!canMoveDown()"
      (click)="actions.moveStep(item.id, 1)"
    ></button>
    <button
      small
      [qxIconButton]="item.enabled ? 'eye' : 'eye-off'"
      [label]="item.enabled ? 'Disable' : 'Enable'"
      (click)="actions.toggleEnabled(item)"
    ></button>
    <button
      qxIconButton="play"
      small
      label="Try this step"
      [attr.aria-pressed]="view.activeDryRunId() === item.id"
      (click)="actions.toggleDryRun(item.id)"
    ></button>
    <button
      qxIconButton="copy"
      small
      label="Duplicate"
      (click)="actions.duplicateStep(item.id)"
    ></button>
    <button
      qxIconButton="edit"
      small
      [label]="(isEditing() ? 'Hide' : 'Edit') + ' configuration for ' + item.name"
      [title]="(isEditing() ? 'Hide' : 'Edit') + ' configuration'"
      [attr.aria-expanded]="isEditing()"
      [attr.aria-controls]="isEditing() ? 'step-editor-' + item.id : null"
      (click)="actions.toggleEdit(item.id)"
    ></button>
    <button
      qxIconButton="trash"
      small
      class="delete"
      label="Delete"
      (click)="$event.detail > 1 || actions.deleteStep(item.id)"
    ></button>
  `,
  styles: `
    :host {
      display: flex;
      gap: 2px;
      min-width: 0;
      padding: 2px;
    }

    .delete:hover {
      background: var(--qx-danger-soft);
      color: var(--qx-danger);
    }
  `,
})
export class StepToolbarComponent {
  protected readonly actions = inject(StepActions);
  protected readonly view = inject(CanvasView);

  readonly step = input.required<WorkflowStep>();

  /**
   * Compares ids, not step objects, so it still holds when an edit brings a new object for the
   * same step. It decides the edit button's label, title and aria-expanded, and aria-controls
   * names the editor only while this is true.
   */
  protected readonly isEditing = computed(() => this.view.expandedId() === this.step().id);
  /**
   * Takes the same offset that the button hands to moveStep, -1 for up and 1 for down; the two
   * must stay in step.
   */
  protected readonly canMoveUp = computed(() => this.actions.canMove(this.step().id, -1));
  protected readonly canMoveDown = computed(() => this.actions.canMove(this.step().id, 1));
}

/*
 * Draws the row of buttons for one workflow. Editing is a router link; the other buttons pass the
 * workflow to WorkflowRowActions, which does the work. Its copyingId names the workflow that is
 * being copied: while it is set, the duplicate button is marked as disabled for other workflows
 * too, but the spinner shows only where the id matches. The mark is an aria-disabled, which leaves
 * the button focusable and clickable, so a further click still reaches duplicateWorkflow.
 */
import { Component, booleanAttribute, computed, inject, input } from '@angular/core';
import { RouterLink } from '@angular/router';

import { DEFAULT_WORKFLOW_ID } from '#shared/engine-defaults';
import type { WorkflowSummary } from '#shared/records/workflow';

import { IconComponent } from '../../../kit/icon/icon';
import { IconButtonComponent } from '../../../kit/icon/icon-button';
import { WorkflowStore } from '../../../services/workflow-store';
import { runSummary } from './run-summary';
import { WorkflowRowActions } from './workflow-row-actions';

/** What can be done with one workflow. */
@Component({
  selector: 'qx-workflow-buttons',
  imports: [IconButtonComponent, IconComponent, RouterLink],
  template: `
    @let item = workflow();
    @let copying = actions.copyingId();
    <button
      type="button"
      class="qx-icon-button qx-icon-button-small"
      [attr.aria-label]="'Execution history for ' + item.name"
      [title]="'Execution history — ' + summary()"
      (click)="actions.openRunHistory(item)"
    >
      <qx-icon name="history" [size]="15" />
    </button>
    <a
      class="qx-icon-button qx-icon-button-small"
      title="Edit workflow"
      [attr.aria-label]="'Edit ' + item.name"
      [routerLink]="['/workflows', item.id, 'edit']"
    >
      <qx-icon name="edit" [size]="15" />
    </a>
    <button
      type="button"
      class="qx-icon-button qx-icon-button-small"
      [attr.aria-label]="'Duplicate ' + item.name"
      [attr.aria-disabled]="copying !== null"
      [title]="copying === item.id ? 'Duplicating workflow' : 'Duplicate workflow'"
      (click)="actions.duplicateWorkflow(item)"
    >
      @if (copying === item.id) {
        <qx-icon name="spinner" class="qx-spin" [size]="15" />
      } @else {
        <qx-icon name="copy" [size]="15" />
      }
    </button>
    <button
      qxIconButton="download"
      small
      [size]="15"
      [label]="'Export ' + item.name"
      (click)="actions.exportFile(item)"
    ></button>
    @if (sharing()) {
      <button
        qxIconButton="shield"
        small
        [size]="15"
        [label]="'Share Securely: ' + item.name"
        (click)="actions.openP2pExport(item)"
      ></button>
    }
    @if (item.id !== defaultId) {
      <button
        qxIconButton="trash"
        class="delete"
        small
        [size]="15"
        [label]="'Delete ' + item.name"
        (click)="actions.confirmDelete(item)"
      ></button>
    }
  `,
  styles: `
    :host {
      display: flex;
      gap: 0.125rem;
    }

    .delete:hover {
      color: var(--qx-danger);
    }
  `,
})
export class WorkflowButtonsComponent {
  protected readonly actions = inject(WorkflowRowActions);
  private readonly store = inject(WorkflowStore);

  readonly workflow = input.required<WorkflowSummary>();
  /**
   * Off unless the host asks for it, and then there is no share button. The transform lets a host
   * write the bare attribute, which counts as true, while the text "false" counts as false.
   */
  readonly sharing = input(false, { transform: booleanAttribute });

  /**
   * The template reaches only members of the class, so the constant is repeated here. For the
   * workflow with this id no delete button is drawn.
   */
  protected readonly defaultId = DEFAULT_WORKFLOW_ID;
  /**
   * Ends up in the title of the history button: with a runCount of 0 it reads "Execution history —
   * None yet".
   */
  protected readonly summary = computed(() => runSummary(this.store.statsFor(this.workflow().id)));
}

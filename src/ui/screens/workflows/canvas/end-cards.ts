/*
 * Shows the two fixed ends of a run on the canvas: the trigger card with its variables, and a
 * closing card of static text. The trigger card computes its variables from the workflow being
 * edited, and its button opens them in a read-only picker. Both hosts carry the node ids that the
 * layout gives to its end nodes, 'trigger' and 'complete', so these have to change together.
 */
import { Dialog } from '@angular/cdk/dialog';
import { Component, computed, inject } from '@angular/core';

import { IconComponent } from '../../../kit/icon/icon';
import { WorkflowEditing } from '../editing/workflow-editing';
import { pickVariable } from '../variables/pick-variable';
import { triggerVariables } from '../variables/run-variables';

/** What begins a run. */
@Component({
  selector: 'qx-trigger-card',
  imports: [IconComponent],
  host: { role: 'group', 'aria-label': 'Trigger', 'data-node-id': 'trigger' },
  template: `
    <span class="tile" style="--color: var(--qx-accent)"><qx-icon name="zap" /></span>
    <div>
      <strong>Trigger</strong>
      <p>Runs when a task is created or schedule fires.</p>
      <button type="button" class="variables" aria-haspopup="dialog" (click)="showVariables()">
        {{ variables().items.length }} variables available
      </button>
    </div>
  `,
  styleUrls: ['./card.css', './end-cards.css'],
})
export class TriggerCardComponent {
  private readonly dialog = inject(Dialog);
  private readonly editing = inject(WorkflowEditing);

  /**
   * Falls back to an empty group while no workflow is there, so that the button can still count
   * its items and says 0.
   */
  protected readonly variables = computed(() => {
    const workflow = this.editing.workflow();
    return workflow ? triggerVariables(workflow) : { label: '', items: [] };
  });

  protected showVariables(): void {
    // Reads the group at the moment of the click and drops the result, since nothing is picked in
    // a read-only list.
    void pickVariable(this.dialog, { groups: [this.variables()], readOnly: true });
  }
}

/** What a run comes to. */
@Component({
  selector: 'qx-complete-card',
  imports: [IconComponent],
  host: {
    role: 'group',
    'aria-label': 'Complete',
    'data-node-id': 'complete',
  },
  template: `
    <span class="tile" style="--color: var(--qx-success)"><qx-icon name="check" /></span>
    <div>
      <strong>Complete</strong>
      <p>Build verified · logs &amp; audit persisted · notifications sent</p>
    </div>
  `,
  styleUrls: ['./card.css', './end-cards.css'],
})
export class CompleteCardComponent {}

/**
 * Defines the two cards that frame a run on the canvas: the trigger, which offers a look at its
 * variables, and the static closing card. The helper below passes each class through its Component
 * decorator, and the result takes the place of the class before it is exported. The trigger card
 * derives its variables from the workflow being edited, so the count in its template and the
 * dialog draw on the same computed value.
 */
var __decorate = (this && this.__decorate) || function (decorators, target, key, desc) {
    // With two arguments, as for both classes here, the starting value is the class itself; with
    // more, it is a property descriptor, looked up when null is passed.
    var c = arguments.length, r = c < 3 ? target : desc === null ? desc = Object.getOwnPropertyDescriptor(target, key) : desc, d;
    if (typeof Reflect === "object" && typeof Reflect.decorate === "function") r = Reflect.decorate(decorators, target, key, desc);
    else for (var i = decorators.length - 1; i >= 0; i--) if (d = decorators[i]) r = (c < 3 ? d(r) : c > 3 ? d(target, key, r) : d(target, key)) || r;
    // A property is defined for four arguments alone; the comma then returns the result in either
    // case.
    return c > 3 && r && Object.defineProperty(target, key, r), r;
};
import { Dialog } from '@angular/cdk/dialog';
import { Component, computed, inject } from '@angular/core';
import { IconComponent } from '../../../kit/icon/icon';
import { WorkflowEditing } from '../editing/workflow-editing';
import { pickVariable } from '../variables/pick-variable';
import { triggerVariables } from '../variables/run-variables';
/** What begins a run. */
let TriggerCardComponent = class TriggerCardComponent {
    dialog = inject(Dialog);
    editing = inject(WorkflowEditing);
    /**
     * Without a workflow the group is empty rather than missing, so the template can still read
     * its length and shows 0.
     */
    variables = computed(() => {
        const workflow = this.editing.workflow();
        return workflow ? triggerVariables(workflow) : { label: '', items: [] };
    });
    showVariables() {
        void pickVariable(this.dialog, { groups: [this.variables()], readOnly: true });
    }
};
// The node id in the host equals TRIGGER in the layout, so card and layout node go by the same
// name; change them together.
TriggerCardComponent = __decorate([
    Component({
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
], TriggerCardComponent);
export { TriggerCardComponent };
/** What a run comes to. */
let CompleteCardComponent = class CompleteCardComponent {
};
// Its node id likewise equals COMPLETE in the layout.
CompleteCardComponent = __decorate([
    Component({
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
], CompleteCardComponent);
export { CompleteCardComponent };

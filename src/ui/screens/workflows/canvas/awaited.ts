import { Component, inject, input } from '@angular/core';

import type { WorkflowStep } from '#shared/workflow/definition';

import { WorkflowEditing } from '../editing/workflow-editing';

/**
 * AWAITED: the panels of an open card. Each of these goes once its folder stands: `inspector` and
 * `dry-run`.
 */

@Component({
  selector: 'qx-step-inspector',
  template: `
    <label class="qx-field">
      <span class="qx-label">Step name</span>
      <input class="qx-input" [value]="step().name" (input)="rename($event)" />
    </label>
  `,
  styles: `
    :host {
      display: block;
      padding: var(--qx-space-4);
    }
  `,
})
export class StepInspectorComponent {
  private readonly editing = inject(WorkflowEditing);
  readonly step = input.required<WorkflowStep>();

  protected rename({ target }: Event): void {
    if (!(target instanceof HTMLInputElement) || !target.value) return;
    this.editing.editStep(this.step().id, (step) => (step.name = target.value));
  }
}

@Component({ selector: 'qx-step-dry-run', template: '' })
export class StepDryRunComponent {
  readonly step = input.required<WorkflowStep>();
}

import { Component, Injectable, inject, input } from '@angular/core';

import type { WorkflowStep } from '#shared/workflow/definition';
import { stepResultKeys } from '#shared/workflow/step-result-keys';

import { WorkflowEditing } from '../editing/workflow-editing';
import { stepMeta } from '../step-catalog/step-catalog';

/**
 * AWAITED: what the folders beside this one will give the canvas. Each of these goes once its folder
 * stands: `variables` (contracts), `agents`, `inspector`, `dry-run`.
 */

export function contractFor(step: WorkflowStep) {
  const reads = (stepMeta(step.type).reads ?? '').split(',').filter((token) => token.trim());
  return { reads, produces: stepResultKeys(step) };
}

export function nodeContractTitle(step: WorkflowStep): string {
  const { reads, produces } = contractFor(step);
  return `Inputs: ${reads.join(', ') || 'None'}\nOutputs: ${produces.join(', ') || 'None'}`;
}

@Injectable()
export class WorkflowAgents {
  agentAssignmentStatus(_step: WorkflowStep): 'warning' | 'error' | undefined {
    return undefined;
  }

  agentHint(_step: WorkflowStep): string {
    return '';
  }
}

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

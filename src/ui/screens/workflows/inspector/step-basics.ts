/*
 * Lets the user name a step, choose its type and start it from a preset. What is shown is computed
 * from the `step` input and the step catalog, and nothing is kept here. Edits go straight to
 * WorkflowEditing: a new name changes only the step, whereas a type or a preset is applied to the
 * whole workflow with the step's id. The changed step is then expected back through the input.
 */
import { Component, computed, inject, input } from '@angular/core';

import type { StepType } from '#shared/step-types';
import type { WorkflowStep } from '#shared/workflow/definition';
import { plainText } from '#shared/workflow/json-value';

import { SelectComponent } from '../../../kit/select/select';
import type { SelectOption } from '../../../kit/select/select-option';
import { applyPreset, setStepType } from '../editing/step-lifecycle';
import { WorkflowEditing } from '../editing/workflow-editing';
import { ADDABLE_STEP_TYPES, stepMeta } from '../step-catalog/step-catalog';
import { KeptTextDirective } from '../step-editors/kept-text';

/** What a step is: its name, its type, and the template that it started from. */
@Component({
  selector: 'qx-step-basics',
  imports: [KeptTextDirective, SelectComponent],
  template: `
    <div class="basics">
      <label class="qx-field">
        <span class="qx-label">Step name</span>
        <input #name class="qx-input" [qxKeptText]="step().name" (input)="rename(name.value)" />
      </label>
      <div class="qx-field">
        <span class="qx-label">Type</span>
        <qx-select
          ariaLabel="Type"
          [options]="types()"
          [value]="step().type"
          (valueChange)="setType($event)"
        />
      </div>
    </div>
    @if (presets().length > 0) {
      @let label = isTeam() ? 'Team template' : 'Preset';
      <div class="qx-field">
        <span class="qx-label">{{ label }}</span>
        <qx-select
          [ariaLabel]="label"
          [placeholder]="isTeam() ? 'Start from a proven team' : 'Choose a starter template'"
          [options]="presets()"
          [value]="presetId()"
          (valueChange)="applyPreset($event)"
        />
      </div>
    }
  `,
  styleUrl: './step-basics.css',
})
export class StepBasicsComponent {
  private readonly editing = inject(WorkflowEditing);
  readonly step = input.required<WorkflowStep>();

  /**
   * The lists below depend on this and not on the whole step, so typing a name does not build
   * their options again.
   */
  private readonly type = computed(() => this.step().type);
  protected readonly types = computed((): readonly SelectOption<StepType>[] => {
    const own = stepMeta(this.type());
    // A superseded type is put in front of the addable ones, so that a step which still has it
    // finds its own label in the list. For other types the addable ones are enough.
    const offered = own.supersededBy ? [own, ...ADDABLE_STEP_TYPES] : ADDABLE_STEP_TYPES;
    return offered.map(({ type, label }) => ({ value: type, label }));
  });
  /**
   * A type without presets gives an empty list, and the template then leaves out the whole field.
   */
  protected readonly presets = computed((): readonly SelectOption<string>[] =>
    (stepMeta(this.type()).presets ?? []).map(({ id, label }) => ({ value: id, label })),
  );
  protected readonly presetId = computed(() => plainText(this.step().metadata['presetId']));
  protected readonly isTeam = computed(() => this.type() === 'SWARM_ORCHESTRATION');

  /** A step is never without a name. */
  protected rename(text: string): void {
    // Spaces around the name are dropped: "  Fetch " is saved as "Fetch". Blank text saves
    // nothing, so the step keeps its last name while the field is empty.
    const name = text.trim();
    if (name) this.editing.editStep(this.step().id, (step) => (step.name = name));
  }

  protected setType(type: StepType | null): void {
    // The select can report null for no choice, which is ignored: a step has to have a type.
    if (type) this.editing.edit((workflow) => setStepType(workflow, this.step().id, type));
  }

  protected applyPreset(presetId: string | null): void {
    // The imported function of the same name does the work; inside a method the bare name means
    // the import, not this method.
    if (presetId) this.editing.edit((workflow) => applyPreset(workflow, this.step().id, presetId));
  }
}

/*
 * Decides which inputs of a step are visible and in what groups, and hands each one to a field
 * component. The step's type selects the descriptors from the catalogue, and its current input
 * values decide which of them apply. The component keeps no state of its own: it forwards the
 * change functions of its fields, and the next step passed in determines the sections anew.
 */
import { Component, computed, input, output } from '@angular/core';

import type { StepFieldDescriptor } from '#shared/steps/step-editor';
import type { WorkflowStep } from '#shared/workflow/definition';
import { plainText } from '#shared/workflow/json-value';

import { IconComponent } from '../../../../kit/icon/icon';
import type { Change } from '../../editing/workflow-editing';
import { stepMeta } from '../../step-catalog/step-catalog';
import type { VariableGroup } from '../../variables/variable-group';
import { StepFieldComponent } from './step-field';

/** The inputs of a step, as the catalogue lists them. What stands under a heading opens on demand. */
@Component({
  selector: 'qx-step-fields',
  imports: [IconComponent, StepFieldComponent],
  template: `
    @for (section of sections(); track section.name) {
      @if (section.name) {
        <details>
          <summary><qx-icon name="chevron-right" [size]="14" />{{ section.name }}</summary>
          @for (field of section.fields; track field.key) {
            <qx-step-field
              [step]="step()"
              [field]="field"
              [varsAll]="varsAll()"
              (changed)="changed.emit($event)"
            />
          }
        </details>
      } @else {
        @for (field of section.fields; track field.key) {
          <qx-step-field
            [step]="step()"
            [field]="field"
            [varsAll]="varsAll()"
            (changed)="changed.emit($event)"
          />
        }
      }
    }
  `,
  styleUrl: './step-fields.css',
})
export class StepFieldsComponent {
  readonly step = input.required<WorkflowStep>();
  readonly varsAll = input<readonly VariableGroup[]>([]);
  readonly changed = output<Change<WorkflowStep>>();

  /** In the order of the catalogue. Those without a heading come first. */
  protected readonly sections = computed(() => {
    const { type, inputs } = this.step();
    // Compares the controlling input as text, so equals has to list the values in the form that
    // plainText produces.
    const isShown = ({ showWhen }: StepFieldDescriptor) =>
      !showWhen || showWhen.equals.includes(plainText(inputs[showWhen.key]));
    // A type whose catalogue entry has no inputs yields an empty list, and so no sections at all.
    const fields = (stepMeta(type).inputs ?? []).filter(isShown);
    // A missing section becomes the name '', which the template takes as the sign to leave out the
    // details element. Fields of one section are gathered even if others stand between them, and
    // keep their relative order.
    const bySection = Map.groupBy(fields, ({ section = '' }) => section);
    return Array.from(bySection, ([name, fields]) => ({ name, fields }));
  });
}

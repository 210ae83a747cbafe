/*
 * Lays out the data contract of a step: its inputs, its outputs, and the variables available to
 * it. contractFor() derives the first two from the step, while the parent hands in the variables,
 * already grouped. Everything is computed from the two inputs, so the component holds no state of
 * its own.
 */
import { Component, computed, input } from '@angular/core';

import type { WorkflowStep } from '#shared/workflow/definition';

import { IconComponent } from '../../../kit/icon/icon';
import { contractFor } from '../variables/step-contract';
import type { VariableGroup } from '../variables/variable-group';

/** Shows what a step reads, what it gives, and what else it could read. */
@Component({
  selector: 'qx-data-contract',
  imports: [IconComponent],
  template: `
    <div>
      <h4>Inputs</h4>
      @for (item of contract().reads; track item.token) {
        <code [title]="item.hint">{{ item.label }}</code>
      } @empty {
        <p>Nothing by itself</p>
      }
    </div>
    <div>
      <h4>Outputs</h4>
      @for (item of contract().produces; track item.token) {
        <code [title]="item.hint">{{ item.label }}</code>
      } @empty {
        <p>Nothing</p>
      }
    </div>
    <div>
      <h4>
        Available variables <span>{{ variableCount() }}</span>
      </h4>
      @for (group of variables(); track group.label) {
        <details>
          <summary>
            <qx-icon name="chevron-right" [size]="12" />
            {{ group.label }} <span>{{ group.items.length }}</span>
          </summary>
          @for (item of group.items; track item.token) {
            <code [title]="item.hint">{{ item.label }}</code>
          }
        </details>
      }
    </div>
  `,
  styleUrl: './data-contract.css',
})
export class DataContractComponent {
  readonly step = input.required<WorkflowStep>();
  /**
   * The template tracks groups by `label` and items by `token`, so labels should differ between
   * groups, and tokens within one.
   */
  readonly variables = input.required<readonly VariableGroup[]>();

  protected readonly contract = computed(() => contractFor(this.step()));
  /**
   * Counts entries, not distinct variables: one that stands in two groups counts twice, just as it
   * is listed twice.
   */
  protected readonly variableCount = computed(() =>
    this.variables().reduce((count, { items }) => count + items.length, 0),
  );
}

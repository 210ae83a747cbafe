/*
 * Offers a text field for the key under which a step's result is published, with the present key
 * as placeholder and in the hint. When `outputKeyPlace` gives nothing for the step's type, the
 * template stays empty and the `:host(:empty)` style hides the element.
 */
import { Component, computed, input, output } from '@angular/core';

import type { WorkflowStep } from '#shared/workflow/definition';
import { stepResultKeys } from '#shared/workflow/step-result-keys';

import type { Change } from '../editing/workflow-editing';
import { KeptTextDirective } from '../step-editors/kept-text';
import { outputKeyPlace } from './step-kinds';

/** Names the result of a step, unless the type does so in a field of its own. */
@Component({
  selector: 'qx-output-key-field',
  imports: [KeptTextDirective],
  template: `
    @if (place()) {
      <label class="qx-field">
        <span class="qx-label">Output key</span>
        <input
          #output
          class="qx-input qx-mono"
          spellcheck="false"
          [placeholder]="key()"
          [qxKeptText]="key()"
          (input)="setKey(output.value)"
        />
        <span class="qx-hint"
          >Published as <code>results.{{ key() }}</code
          >. Rename when you use this step type more than once.</span
        >
      </label>
    }
  `,
  styles: ':host(:empty) { display: none; }',
})
export class OutputKeyFieldComponent {
  readonly step = input.required<WorkflowStep>();
  readonly changed = output<Change<WorkflowStep>>();

  /**
   * Names where the key is stored: `in` is the property of the step that holds the object, and
   * `key` the entry within it.
   */
  protected readonly place = computed(() => outputKeyPlace(this.step().type));
  /**
   * Takes the first result key only, and an empty text if the step has none.
   */
  protected readonly key = computed(() => stepResultKeys(this.step())[0] ?? '');

  /**
   * Runs on each input event and passes the text on as typed, even when it is empty.
   */
  protected setKey(text: string): void {
    const place = this.place();
    if (place) this.changed.emit((step) => (step[place.in][place.key] = text));
  }
}

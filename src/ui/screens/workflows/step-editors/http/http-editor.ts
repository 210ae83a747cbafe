/*
 * Turns what the user does to an HTTP step into change functions for the parent to apply; the step
 * itself is not written to here. The fields are computed from the step input, so an edit shows
 * once the parent hands the changed step back. The store of integrations is provided by this
 * component, so the editor and the integration card inside it share one instance and its one load.
 */
import { Component, computed, inject, input, output } from '@angular/core';
import { RouterLink } from '@angular/router';

import { pathParametersOf } from '#shared/connectors/path-parameters';
import { oneOf } from '#shared/one-of';
import type { WorkflowStep } from '#shared/workflow/definition';
import { plainText } from '#shared/workflow/json-value';

import { IconComponent } from '../../../../kit/icon/icon';
import { SelectComponent } from '../../../../kit/select/select';
import type { SelectOption } from '../../../../kit/select/select-option';
import type { Change } from '../../editing/workflow-editing';
import { type VariableGroup, appendReference, referenceTo } from '../../variables/variable-group';
import { VariablePickerComponent } from '../../variables/variable-picker';
import { HttpIntegrations } from './http-integrations';
import { IntegrationCardComponent } from './integration-card';
import { chosenIntegration, defaultPathValue } from './integration-choice';
import { PairListComponent } from './pair-list';
import { type Pair, pairsOf } from './pairs';

const METHODS = ['GET', 'POST', 'PUT', 'PATCH', 'DELETE'] as const;

/** Edits what an HTTP step sends, and where. */
@Component({
  selector: 'qx-http-editor',
  imports: [
    IconComponent,
    IntegrationCardComponent,
    PairListComponent,
    RouterLink,
    SelectComponent,
    VariablePickerComponent,
  ],
  providers: [HttpIntegrations],
  templateUrl: './http-editor.html',
  styleUrl: './http-editor.css',
})
export class HttpEditorComponent {
  readonly step = input.required<WorkflowStep>();
  readonly varsAll = input<readonly VariableGroup[]>([]);
  readonly changed = output<Change<WorkflowStep>>();

  private readonly store = inject(HttpIntegrations);

  protected readonly sources: readonly SelectOption<string>[] = [
    { value: 'manual', label: 'Manual request' },
    { value: 'integration', label: 'Saved integration' },
  ];
  protected readonly methods = METHODS.map((method) => ({ value: method, label: method }));
  protected readonly placeholders = {
    url: `https://docs.example.com/users/${referenceTo('results.userId')}`,
    value: 'value or {{ expression }}',
    header: `Bearer ${referenceTo('secrets.MY_API_TOKEN')}`,
    body: `{\n  "name": "${referenceTo('input.params.name')}"\n}`,
  };

  /**
   * A step without a source mode counts as a manual request; the default is shown, not stored.
   */
  protected readonly source = computed(() => this.text('sourceMode') || 'manual');
  /**
   * The case does not matter: a stored "post" is matched as POST. GET is the fallback for the
   * display, and the step keeps what it has.
   */
  protected readonly method = computed(() =>
    oneOf(this.text('method').toUpperCase(), METHODS, 'GET'),
  );
  /** The variables in the path of the endpoint, with the values that the step gives them. */
  protected readonly pathValues = computed(() => {
    const { inputs } = this.step();
    const { endpoint } = chosenIntegration(inputs, this.store.known());
    const pairs = pairsOf(inputs['pathParams']);
    // Follows the path of the endpoint, not the stored pairs, so a pair left over from another
    // endpoint is not shown, though it stays in the step.
    return pathParametersOf(endpoint?.path ?? '').map((name) => {
      const standard = defaultPathValue(name);
      // An empty value falls back to the standard too, hence || and not ??. For the path
      // "/users/{id}" without a pair for id, the value is "{{ input.params.id }}".
      return { name, standard, value: pairs.find(({ key }) => key === name)?.value || standard };
    });
  });

  protected text(key: string): string {
    return plainText(this.step().inputs[key]);
  }

  protected set(key: string, value: unknown): void {
    // The function returns the value it assigns, so whoever applies it with Immer must drop that
    // result.
    this.changed.emit(({ inputs }) => (inputs[key] = value));
  }

  /** An address holds no blanks. */
  protected appendToUrl(reference: string): void {
    this.changed.emit(({ inputs }) => (inputs['url'] = plainText(inputs['url']) + reference));
  }

  protected appendToBody(reference: string): void {
    this.changed.emit(({ inputs }) => {
      inputs['body'] = appendReference(plainText(inputs['body']), reference);
    });
  }

  /**
   * The pairs are read when the change is applied, not when it is emitted, so edits in quick
   * succession build on one another. As pairsOf returns a new list, the result has to be stored
   * back, and an input that was an object becomes a list with its first edit.
   */
  protected editPairs(key: string, change: Change<Pair[]>): void {
    this.changed.emit(({ inputs }) => {
      const pairs = pairsOf(inputs[key]);
      change(pairs);
      inputs[key] = pairs;
    });
  }

  protected setPathValue(name: string, value: string): void {
    this.editPairs('pathParams', (pairs) => {
      const pair = pairs.find(({ key }) => key === name);
      // Changing the pair in place is enough, since editPairs stores the list that holds it.
      if (pair) pair.value = value;
      else pairs.push({ key: name, value });
    });
  }
}

/*
 * Offers the integrations and the endpoints of the chosen one as two lists, and emits a change for
 * each choice. What is chosen now is resolved from the step's inputs against the lists in the
 * store, which has to be provided by a component around this one. The changes also bring the
 * method, the body and the path parameters in line with the endpoint, through the functions of
 * integration-choice.
 */
import { Component, computed, inject, input, output } from '@angular/core';
import { RouterLink } from '@angular/router';

import { connectorStatusFor } from '#shared/connectors/connector-status';
import type { WorkflowStep } from '#shared/workflow/definition';
import { plainText } from '#shared/workflow/json-value';

import { IconComponent } from '../../../../kit/icon/icon';
import { SelectComponent } from '../../../../kit/select/select';
import type { SelectOption } from '../../../../kit/select/select-option';
import type { Change } from '../../editing/workflow-editing';
import { HttpIntegrations } from './http-integrations';
import { chooseEndpoint, chooseIntegration, chosenIntegration } from './integration-choice';

/** Chooses the imported API that a step calls, and what it asks of it. */
@Component({
  selector: 'qx-integration-card',
  imports: [IconComponent, RouterLink, SelectComponent],
  templateUrl: './integration-card.html',
  styleUrl: './integration-card.css',
})
export class IntegrationCardComponent {
  readonly step = input.required<WorkflowStep>();
  readonly changed = output<Change<WorkflowStep>>();

  protected readonly store = inject(HttpIntegrations);
  protected readonly chosen = computed(() =>
    chosenIntegration(this.step().inputs, this.store.known()),
  );
  protected readonly endpointId = computed(() => plainText(this.step().inputs['endpointId']));

  /**
   * Offers enabled integrations alone, while chosen also resolves a disabled one that the step
   * already names.
   */
  protected readonly integrations = computed((): readonly SelectOption<string>[] => [
    { value: '', label: 'Select integration' },
    ...this.store
      .known()
      .integrations.filter(({ enabled }) => enabled)
      .map(({ id, name, category }) => ({ value: id, label: `${name} · ${category}` })),
  ]);
  /**
   * Until an integration is resolved, which includes the time of loading, the placeholder is the
   * sole option.
   */
  protected readonly endpoints = computed((): readonly SelectOption<string>[] => [
    { value: '', label: 'Select endpoint' },
    ...(this.chosen().integration?.endpoints ?? []).map(({ id, name, method }) => ({
      value: id,
      label: `${method} ${name}`,
    })),
  ]);

  /** How a sign-in in the browser stands is not known here, so it blocks nothing. */
  protected readonly needsCredential = computed(() => {
    const { integration } = this.chosen();
    // With nothing chosen there is nothing to sign in to, so no credential is asked for.
    if (!integration) return false;
    const { authType, hasCredential } = integration;
    return connectorStatusFor({ authType, hasCredential }).status === 'auth-required';
  });

  protected choose(id: string | null | undefined): void {
    // Read before the change is emitted, so it works with the lists the user chose from, whenever
    // it is applied.
    const known = this.store.known();
    // Null and undefined become the value of the placeholder option, so clearing the field equals
    // picking that.
    this.changed.emit(({ inputs }) => chooseIntegration(inputs, id ?? '', known));
  }

  protected chooseEndpoint(id: string | null | undefined): void {
    const known = this.store.known();
    this.changed.emit(({ inputs }) => chooseEndpoint(inputs, id ?? '', known));
  }
}

/*
 * Holds which API integration, endpoint and parameter values a new widget will use, and turns them
 * into its data source. The selections are kept as ids and names, and the objects behind them are
 * computed from the loaded list, so they follow when either changes. Loading picks a first
 * integration, which in turn picks its first readable endpoint. Endpoints that write are counted
 * but not offered.
 */
import { Injectable, computed, inject, signal } from '@angular/core';

import { IPC } from '#shared/channels';
import type { ParameterBinding } from '#shared/connectors/endpoint-tools';
import type { WidgetDataSource } from '#shared/dashboards/definition';
import { valueText } from '#shared/dashboards/record-value';
import type { ApiIntegration } from '#shared/records/integration';

import { IpcClient } from '../../../../../services/ipc-client';
import {
  argumentsFor,
  findOperation,
  operationOption,
  operationsOf,
  readsOnly,
} from '../api-operations';

/** The API request that a new widget makes. */
@Injectable()
export class ApiChoice {
  private readonly ipc = inject(IpcClient);

  readonly availableIntegrations = signal<readonly ApiIntegration[]>([]);
  readonly loadingConnectors = signal(false);
  readonly selectedIntegrationId = signal('');
  readonly selectedApiEndpoint = signal('');
  readonly apiParameters = signal<Readonly<Record<string, string>>>({});

  readonly selectedIntegration = computed(() =>
    this.availableIntegrations().find(({ id }) => id === this.selectedIntegrationId()),
  );
  private readonly operations = computed(() => operationsOf(this.selectedIntegration()));
  readonly readableEndpoints = computed(() =>
    this.operations().filter(readsOnly).map(operationOption),
  );
  readonly hiddenWriteEndpointCount = computed(
    () => this.operations().length - this.readableEndpoints().length,
  );
  readonly selectedEndpoint = computed(() =>
    findOperation(this.operations(), this.selectedApiEndpoint()),
  );
  readonly selectedEndpointBindings = computed(
    (): readonly ParameterBinding[] => this.selectedEndpoint()?.tool.http.parameters ?? [],
  );

  async loadIntegrations(): Promise<void> {
    this.loadingConnectors.set(true);
    // A failed request counts as an empty list.
    const integrations = await this.ipc.invoke(IPC.integrations.list).catch(() => []);
    this.availableIntegrations.set(integrations);
    const [first] = integrations;
    // The list is set before this, because choosing an integration looks up its endpoints there. A
    // selection that is still in the list is kept.
    if (first && !this.selectedIntegration()) this.onSelectIntegration(first.id);
    this.loadingConnectors.set(false);
  }

  /** Its first readable endpoint comes with it. */
  onSelectIntegration(id: string): void {
    if (id === this.selectedIntegrationId()) return;
    this.selectedIntegrationId.set(id);
    // Emptied first, or the next call would carry values over from the other integration.
    this.apiParameters.set({});
    this.onSelectEndpoint(this.readableEndpoints()[0]?.value ?? '');
  }

  /** Values that were entered under the same names stay. */
  onSelectEndpoint(name: string): void {
    this.selectedApiEndpoint.set(name);
    const operation = this.selectedEndpoint();
    // Without a matching endpoint the parameters stay as they are.
    if (!operation) return;
    // The arguments may be of other types, but the inputs hold text, so each is turned into text.
    const values = Object.entries(argumentsFor(operation, this.apiParameters()));
    this.apiParameters.set(
      Object.fromEntries(values.map(([key, value]) => [key, valueText(value)])),
    );
  }

  setParamValue(name: string, value: string): void {
    this.apiParameters.update((parameters) => ({ ...parameters, [name]: value }));
  }

  /**
   * Falls back to the stored endpoint name when no operation matches it, and leaves out the
   * connector name when there is none.
   */
  dataSource(): WidgetDataSource {
    const integration = this.selectedIntegration();
    return {
      sourceType: 'api',
      connectorId: this.selectedIntegrationId(),
      ...(integration?.name && { connectorName: integration.name }),
      operation: this.selectedEndpoint()?.tool.name ?? this.selectedApiEndpoint(),
      parameters: this.apiParameters(),
    };
  }
}

/*
 * Renders the form where the user picks an integration, then one of its readable endpoints, then a
 * value for each parameter. It keeps no state of its own: what it shows comes from the signals of
 * the wizard's api, and each choice or keystroke goes back there through onSelectIntegration,
 * onSelectEndpoint or setParamValue. The loader and the hint to add an API appear only while the
 * list is empty, so a reload with integrations already listed leaves the form in place. Both
 * selects ignore an empty value, so a choice can be changed here but not cleared.
 */
import { Component, inject } from '@angular/core';
import { RouterLink } from '@angular/router';

import type { ParameterBinding } from '#shared/connectors/endpoint-tools';

import { IconComponent } from '../../../../../kit/icon/icon';
import { SelectComponent } from '../../../../../kit/select/select';
import { LoaderComponent } from '../../../../../kit/small/loader';
import { WidgetWizard } from './widget-wizard';

/** Chooses a request of a connected API, and the values that it is sent. */
@Component({
  selector: 'qx-wizard-api-source',
  imports: [IconComponent, LoaderComponent, RouterLink, SelectComponent],
  template: `
    @if (api.availableIntegrations().length === 0) {
      @if (api.loadingConnectors()) {
        <qx-loader />
      } @else {
        <div class="empty">
          <h4>No API connectors yet</h4>
          <p>
            Add an API — from an OpenAPI spec, a Postman collection or by hand — under Connectors,
            then pick it here. Or install the samples: five keyless public APIs (weather, exchange
            rates, World Bank, crypto, earthquakes) with dashboards built on them.
          </p>
          <div class="beside">
            <a class="qx-button" routerLink="/integrations" (click)="wizard.close()">
              Open Connectors
            </a>
            <button
              type="button"
              class="qx-button"
              [attr.aria-disabled]="wizard.installingSamples()"
              (click)="wizard.installSamples()"
            >
              @if (wizard.installingSamples()) {
                <qx-icon name="loader" class="qx-spin" [size]="14" />Installing…
              } @else {
                Install samples
              }
            </button>
          </div>
        </div>
      }
    } @else {
      <div class="qx-field">
        <span class="qx-label" id="wizard-connector">Select API Connector</span>
        <qx-select
          ariaLabelledBy="wizard-connector"
          placeholder="-- Select a Connector --"
          [options]="connectors()"
          [value]="api.selectedIntegrationId() || null"
          (valueChange)="$event && api.onSelectIntegration($event)"
        />
      </div>
      @if (api.selectedIntegration()) {
        <div class="qx-field">
          <span class="qx-label" id="wizard-endpoint">Select Endpoint / Operation</span>
          <qx-select
            ariaLabelledBy="wizard-endpoint"
            placeholder="-- Select an Endpoint --"
            [options]="api.readableEndpoints()"
            [value]="api.selectedEndpoint()?.tool?.name ?? null"
            (valueChange)="$event && api.onSelectEndpoint($event)"
          />
          @if (api.hiddenWriteEndpointCount(); as count) {
            <p class="qx-hint">
              {{ count }} {{ count === 1 ? 'endpoint that changes' : 'endpoints that change' }} data
              {{ count === 1 ? 'is' : 'are' }} not offered: widgets only read.
            </p>
          }
        </div>
      }
      @if (api.selectedEndpointBindings(); as parameters) {
        @if (parameters.length > 0) {
          <section aria-label="Endpoint Parameters & Variables">
            <h4>
              Endpoint Parameters & Variables <span class="qx-badge">{{ parameters.length }}</span>
            </h4>
            <p class="qx-hint">
              Fill test values for schema discovery, or bind dynamic filter expressions like
              <code class="qx-mono">{{ '{{ filters.status }}' }}</code>.
            </p>
            @for (parameter of parameters; track parameter.argumentName) {
              <div class="parameter">
                <label [for]="'parameter-' + $index">
                  {{ parameter.name }}
                  @if (parameter.required) {
                    <span class="required" title="Required" aria-label="required">*</span>
                  }
                </label>
                <span class="qx-badge">{{ parameter.location.toUpperCase() }}</span>
                <input
                  #value
                  class="qx-input qx-mono"
                  spellcheck="false"
                  [id]="'parameter-' + $index"
                  [placeholder]="getParamPlaceholder(parameter)"
                  [value]="api.apiParameters()[parameter.argumentName] ?? ''"
                  (input)="api.setParamValue(parameter.argumentName, value.value)"
                />
                <button
                  type="button"
                  class="qx-button qx-button-ghost qx-button-small qx-mono"
                  title="Takes its value from the dashboard's filter with this key"
                  (click)="insertFilterBinding(parameter.argumentName)"
                >
                  {{ formatFilterChipLabel(parameter.argumentName) }}
                </button>
                @if (parameter.description) {
                  <p class="qx-hint">{{ parameter.description }}</p>
                }
              </div>
            }
          </section>
        }
      }
    }
  `,
  styleUrl: './source.css',
  styles: `
    section {
      display: grid;
      grid-template-columns: minmax(6rem, 10rem) auto minmax(8rem, 1fr) auto;
      gap: var(--qx-space-2);
    }

    section > * {
      grid-column: 1 / -1;
    }

    .parameter {
      display: grid;
      grid-template-columns: subgrid;
      row-gap: var(--qx-space-1);
      align-items: center;
    }

    label {
      overflow-wrap: anywhere;
      font-size: var(--qx-type-control);
    }

    .required {
      color: var(--qx-danger);
    }

    .parameter .qx-badge {
      justify-self: start;
    }

    .parameter button {
      justify-content: start;
    }

    .parameter p {
      grid-column: 3 / -1;
    }
  `,
})
export class ApiSourceComponent {
  /**
   * Injected and not provided here, so it is the instance that the surrounding wizard dialog
   * provides, and the choices do not depend on this component staying alive.
   */
  protected readonly wizard = inject(WidgetWizard);
  protected readonly api = this.wizard.api;

  /**
   * Maps the integrations to the value and label pairs of the select. The id is the value, so two
   * integrations with the same name remain apart. The template calls this function, which reads
   * the signal and so follows the list as it loads.
   */
  protected readonly connectors = () =>
    this.api.availableIntegrations().map(({ id, name }) => ({ value: id, label: name }));

  /**
   * Shows the expected type in the empty input, since the value is plain text and nothing here
   * checks it: a required parameter of type string reads "string, required", an optional one just
   * "string".
   */
  protected readonly getParamPlaceholder = ({ type, required }: ParameterBinding) =>
    required ? `${type}, required` : type;

  /**
   * Builds the template expression that binds a parameter to a dashboard filter, used both as the
   * button's label and as the inserted value. Each run of characters other than ASCII letters,
   * digits and underscores becomes one underscore: order-status gives filters.order_status, and
   * page[size] gives filters.page_size_ with an underscore at its end. The filter's key has to be
   * spelled like the result, and names such as a-b and a.b end up with the same key.
   */
  protected readonly formatFilterChipLabel = (name: string) =>
    `{{ filters.${name.replace(/\W+/g, '_')} }}`;

  /**
   * Replaces whatever the input held with the whole expression; it is not added at the cursor. The
   * input shows it too, because its value is bound to the same stored parameters.
   */
  protected insertFilterBinding(name: string): void {
    this.api.setParamValue(name, this.formatFilterChipLabel(name));
  }
}

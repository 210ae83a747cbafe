/**
 * Shows two selects, one for the agent that runs a step and one for its model, with a hint once
 * either is set. The present choice is read from the `step` input, and the options come from the
 * agents and providers in two injected services. The model list depends on the chosen agent, so it
 * is computed again when that choice changes. A pick emits a function on `changed` that edits the
 * step when the listener runs it.
 */
var __decorate = (this && this.__decorate) || function (decorators, target, key, desc) {
    // Called below with a list and a class, so `c` is 2 and the decorators are applied to the
    // class itself.
    var c = arguments.length, r = c < 3 ? target : desc === null ? desc = Object.getOwnPropertyDescriptor(target, key) : desc, d;
    if (typeof Reflect === "object" && typeof Reflect.decorate === "function") r = Reflect.decorate(decorators, target, key, desc);
    else for (var i = decorators.length - 1; i >= 0; i--) if (d = decorators[i]) r = (c < 3 ? d(r) : c > 3 ? d(target, key, r) : d(target, key)) || r;
    // Defining a property is for members only; for a class the last value of `r` is simply
    // returned.
    return c > 3 && r && Object.defineProperty(target, key, r), r;
};
import { Component, computed, inject, input, output } from '@angular/core';
import { defaultProviderModel, providerModelsDefaultFirst } from '#shared/ai/model-capabilities';
import { SelectComponent } from '../../../../kit/select/select';
import { ProviderStore } from '../../../../services/provider-store';
import { agentIdOf, modelOf } from '../../agents/agent-choice';
import { WorkflowAgents } from '../../agents/workflow-agents';
import { setStepModel } from '../../editing/step-lifecycle';
import { stepMeta } from '../../step-catalog/step-catalog';
import { setAgent } from '../step-edits';
/** Chooses which agent runs a step, and with which model. */
let AgentFieldsComponent = class AgentFieldsComponent {
    /**
     * Supplies the agents on offer, while `store` is used to look up an assigned agent by its id.
     */
    available = inject(WorkflowAgents);
    store = inject(ProviderStore);
    step = input.required();
    changed = output();
    agentId = computed(() => agentIdOf(this.step()));
    model = computed(() => modelOf(this.step()));
    /** Some types ask for the model among their inputs. */
    hasModelField = computed(() => !stepMeta(this.step().type).inputs?.some(({ key }) => key === 'model'));
    /**
     * The empty value stands for no fixed agent and comes first. An active provider named `Local`
     * is listed as `Local ★`.
     */
    agents = computed(() => [
        { value: '', label: 'Default (starred or first usable agent)' },
        ...this.available.availableProviders().map(({ id, providerName, active }) => ({
            value: id,
            label: active ? `${providerName} ★` : providerName,
        })),
    ]);
    models = computed(() => {
        const id = this.agentId();
        // An assigned id is searched among all the store's providers, so its models can be listed
        // even if it is not on offer. Without an id, the first available agent stands in. Either
        // way the result can be undefined.
        const agent = id
            ? this.store.providers().find((provider) => provider.id === id)
            : this.available.availableProviders()[0];
        // If the agent has no default model to name, the first option reads `Default (configured
        // model)`.
        return [
            { value: '', label: `Default (${defaultProviderModel(agent) ?? 'configured model'})` },
            ...providerModelsDefaultFirst(agent).map((model) => ({ value: model, label: model })),
        ];
    });
    hint = computed(() => this.available.agentHint(this.step()));
    /**
     * The template binds this as a CSS class, so no status becomes an empty text.
     */
    status = computed(() => this.available.agentAssignmentStatus(this.step()) ?? '');
    /**
     * Choosing the agent that is already set emits nothing, so the step is not edited without
     * need.
     */
    chooseAgent(id) {
        if (id !== this.agentId())
            this.changed.emit((step) => setAgent(step, id));
    }
    /**
     * Has no such check, and an empty text, which stands for the default, is passed on like a
     * model name.
     */
    chooseModel(model) {
        this.changed.emit((step) => setStepModel(step, model));
    }
};
// Runs once when the module loads, before any component is created from the class.
AgentFieldsComponent = __decorate([
    Component({
        selector: 'qx-agent-fields',
        imports: [SelectComponent],
        template: `
    <div class="choices">
      <div class="qx-field">
        <span class="qx-label">Agent</span>
        <qx-select
          ariaLabel="Agent"
          [placeholder]="agentId()"
          [options]="agents()"
          [value]="agentId()"
          (valueChange)="chooseAgent($event ?? '')"
        />
      </div>
      @if (hasModelField()) {
        <div class="qx-field">
          <span class="qx-label">Model</span>
          <qx-select
            ariaLabel="Model"
            [placeholder]="model()"
            [options]="models()"
            [value]="model()"
            (valueChange)="chooseModel($event ?? '')"
          />
        </div>
      }
    </div>
    @if (agentId() || model()) {
      <p class="qx-hint" [class]="status()">{{ hint() }}</p>
    }
  `,
        styleUrl: './agent-fields.css',
    })
], AgentFieldsComponent);
export { AgentFieldsComponent };

/*
 * Lets a user fix the agent and the model for one workflow step, or leave either at its default.
 * Signals derive the present ids from the `step` input and build the options from the available
 * agents and the provider store. Both selects report an empty text for the default option, and a
 * cleared value is turned into the same. The choice leaves as a `Change` function on `changed`,
 * and the selects follow once the input carries the edited step.
 */
import { Component, computed, inject, input, output } from '@angular/core';

import { defaultProviderModel, providerModelsDefaultFirst } from '#shared/ai/model-capabilities';
import type { WorkflowStep } from '#shared/workflow/definition';

import { SelectComponent } from '../../../../kit/select/select';
import type { SelectOption } from '../../../../kit/select/select-option';
import { ProviderStore } from '../../../../services/provider-store';
import { agentIdOf, chooseAgent, chooseModel, modelOf } from '../../agents/agent-choice';
import { WorkflowAgents } from '../../agents/workflow-agents';
import type { Change } from '../../editing/workflow-editing';
import { stepMeta } from '../../step-catalog/step-catalog';

/** Chooses which agent runs a step, and with which model. */
@Component({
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
export class AgentFieldsComponent {
  /**
   * Besides the agents on offer, this service judges the step's assignment for the hint and its
   * status.
   */
  private readonly available = inject(WorkflowAgents);
  private readonly store = inject(ProviderStore);

  readonly step = input.required<WorkflowStep>();
  readonly changed = output<Change<WorkflowStep>>();

  /**
   * An empty text means that no agent is assigned, which `models` and the template's hint both
   * rely on.
   */
  protected readonly agentId = computed(() => agentIdOf(this.step()));
  protected readonly model = computed(() => modelOf(this.step()));
  /** Some types ask for the model among their inputs. */
  protected readonly hasModelField = computed(
    () => !stepMeta(this.step().type).inputs?.some(({ key }) => key === 'model'),
  );

  /**
   * Labels are made for display only; the select reports the provider's `id`, so two providers of
   * the same name stay distinct.
   */
  protected readonly agents = computed((): readonly SelectOption<string>[] => [
    { value: '', label: 'Default (starred or first usable agent)' },
    ...this.available.availableProviders().map(({ id, providerName, active }) => ({
      value: id,
      label: active ? `${providerName} ★` : providerName,
    })),
  ]);
  protected readonly models = computed((): readonly SelectOption<string>[] => {
    const id = this.agentId();
    // Tests for an assigned id first and does not fall back to the first available agent if that
    // id is unknown, so another agent's models are not shown as its own.
    const agent = id
      ? this.store.providers().find((provider) => provider.id === id)
      : this.available.availableProviders()[0];
    // The default comes before the agent's models and has the value `''`, matching a step without
    // a model of its own.
    return [
      { value: '', label: `Default (${defaultProviderModel(agent) ?? 'configured model'})` },
      ...providerModelsDefaultFirst(agent).map((model) => ({ value: model, label: model })),
    ];
  });

  protected readonly hint = computed(() => this.available.agentHint(this.step()));
  /**
   * Ends up in a class binding on the hint, hence the empty text when there is no status.
   */
  protected readonly status = computed(
    () => this.available.agentAssignmentStatus(this.step()) ?? '',
  );

  /**
   * Compares with the present id before emitting. The inner `chooseAgent` is the imported function
   * that edits the step, not a call of this method.
   */
  protected chooseAgent(id: string): void {
    if (id !== this.agentId()) this.changed.emit((step) => chooseAgent(step, id));
  }

  /**
   * Emits for every pick, even of the present model; the inner call again goes to the import of
   * the same name.
   */
  protected chooseModel(model: string): void {
    this.changed.emit((step) => chooseModel(step, model));
  }
}

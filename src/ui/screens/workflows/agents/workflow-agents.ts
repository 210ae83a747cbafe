import { Injectable, computed, inject } from '@angular/core';

import { modelsForPurpose } from '#shared/ai/model-capabilities';
import type { ProviderConfig } from '#shared/records/provider';
import type { WorkflowStep } from '#shared/workflow/definition';

import { ProviderStore, isAgentReady } from '../../../services/provider-store';
import { WorkflowEditing } from '../editing/workflow-editing';
import { AI_AGENT_STEP_TYPES } from '../step-catalog/step-catalog';
import { agentIdOf, isFixedModel, modelOf } from './agent-choice';

/** An agent that a team can give a role to. */
export interface ConfiguredAgent {
  readonly id: string;
  readonly label: string;
  readonly model?: string;
}

/** The agents that can run the AI steps of the workflow that is edited. */
@Injectable()
export class WorkflowAgents {
  private readonly providers = inject(ProviderStore).providers;
  private readonly editing = inject(WorkflowEditing);

  /** Those that can run workflows, the default one first. */
  readonly availableProviders = computed(() =>
    this.providers()
      .filter(
        (provider) => isAgentReady(provider) && modelsForPurpose(provider, 'automation').length > 0,
      )
      .toSorted((one, other) => Number(other.active) - Number(one.active)),
  );

  readonly swarmConfiguredAgents = computed((): readonly ConfiguredAgent[] =>
    this.availableProviders().map((provider) => {
      const [model] = verifiedModels(provider);
      const label = `${provider.providerName} - ${model ?? 'configured model'}`;
      return { id: provider.id, label, ...(model !== undefined && { model }) };
    }),
  );

  /** The steps that never run, with all that is in them. It changes only when they do. */
  private readonly disabledIds = computed(
    () => {
      const places = [...this.editing.places().values()];
      const disabled = places.filter(({ step, containers }) =>
        [step, ...containers].some(({ enabled }) => !enabled),
      );
      return new Set(disabled.map(({ step }) => step.id));
    },
    {
      equal: (before, after) =>
        before.size === after.size && [...before].every((id) => after.has(id)),
    },
  );

  /** Undefined when all is well, and for steps that need no agent or never run. */
  agentAssignmentStatus(step: WorkflowStep): 'warning' | 'error' | undefined {
    if (!AI_AGENT_STEP_TYPES.has(step.type) || this.disabledIds().has(step.id)) return undefined;
    return this.assignmentOf(step).status;
  }

  /** Says on which agent and model a step runs, or why it cannot. */
  agentHint(step: WorkflowStep): string {
    return this.assignmentOf(step).hint;
  }

  private assignmentOf(step: WorkflowStep): {
    readonly status?: 'warning' | 'error';
    readonly hint: string;
  } {
    const id = agentIdOf(step);
    const agent = id
      ? this.providers().find((provider) => provider.id === id)
      : this.availableProviders()[0];
    const label = id ? (agent?.providerName ?? id) : 'default agent';
    if (id && !(agent && isAgentReady(agent))) {
      const hint = `${label} is unavailable or has no usable credentials/model. Choose another agent before running this step.`;
      return { status: 'error', hint };
    }
    const models = agent ? verifiedModels(agent) : [];
    if (models.length === 0) {
      const hint = `${label} has no verified working model. Test or refresh the provider first.`;
      return { status: 'error', hint };
    }
    const model = modelOf(step);
    if (isFixedModel(model) && !models.includes(model)) {
      const hint = `Step is configured for ${label} · model: ${model}, but that model is not currently verified.`;
      return { status: 'warning', hint };
    }
    return { hint: `Step runs on ${label}${model && ` · model: ${model}`}` };
  }
}

/** The models that answered when the agent was tried out. */
function verifiedModels({ models, model }: ProviderConfig): readonly string[] {
  return models.length > 0 || !model ? models : [model];
}

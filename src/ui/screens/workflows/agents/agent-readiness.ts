/*
 * Lists what stands in the way of running a workflow's AI steps. The providers are first narrowed
 * to the usable ones and a default is picked from them. Then a recursive walk judges each enabled
 * step against that list, and goes on into the lanes of its branches. A workflow without findings
 * gives an empty list.
 */
import type { ProviderConfig } from '#shared/records/provider';
import type { WorkflowDefinition, WorkflowStep } from '#shared/workflow/definition';

import { isAgentReady } from '../../../services/provider-store';
import { AI_AGENT_STEP_TYPES } from '../step-catalog/step-catalog';
import { agentIdOf, isFixedModel, modelOf } from './agent-choice';

/** Why an AI step cannot run on its agent, or perhaps not as it was set up. */
export interface AgentReadinessIssue {
  readonly level: 'error' | 'warning';
  readonly stepName: string;
  readonly message: string;
}

/** In the order of the steps. Disabled steps and all that is in them count for nothing. */
export function checkAgentReadiness(
  workflow: WorkflowDefinition,
  providers: readonly ProviderConfig[],
): AgentReadinessIssue[] {
  const usable = providers.filter(isAgentReady);
  // Undefined when no provider is usable, so every AI step without a chosen agent then ends in an
  // error.
  const standard = usable.find(({ active }) => active) ?? usable[0];

  const issueOf = (step: WorkflowStep): AgentReadinessIssue[] => {
    if (!AI_AGENT_STEP_TYPES.has(step.type)) return [];
    const id = agentIdOf(step);
    // A chosen agent never falls back to the default: one that exists but is not ready counts as
    // missing, just like a deleted one.
    const agent = id ? usable.find((provider) => provider.id === id) : standard;
    const found = (level: AgentReadinessIssue['level'], message: string) => [
      { level, stepName: step.name, message },
    ];
    if (!agent) {
      const fault = id
        ? `Selected agent "${id}" is unavailable or has no usable credentials/model.`
        : 'No usable default AI agent is configured.';
      return found('error', fault);
    }
    const model = modelOf(step);
    // An empty model or one with a template, such as `{{ variables.model }}`, cannot be judged yet
    // and passes.
    if (!isFixedModel(model) || agent.model === model || agent.models.includes(model)) return [];
    const { providerName } = agent;
    const doubt = `Model "${model}" is saved but is not currently verified for ${providerName}.`;
    return found('warning', doubt);
  };

  // The filter comes before the descent, so a disabled step takes its lanes with it.
  const walk = (steps: readonly WorkflowStep[]): AgentReadinessIssue[] =>
    steps
      .filter(({ enabled }) => enabled)
      .flatMap((step) => [
        ...issueOf(step),
        ...(step.branches ?? []).flatMap((lane) => walk(lane.steps)),
      ]);
  return walk(workflow.steps);
}

import type { WorkflowStep } from '#shared/workflow/definition';
import { plainText } from '#shared/workflow/json-value';

/** Which agent and model the user chose for a step. Both are empty without a choice. */

export const agentIdOf = ({ metadata }: WorkflowStep): string =>
  plainText(metadata['providerId']).trim();

/** The model among the inputs comes before the chosen one. */
export const modelOf = ({ inputs, metadata }: WorkflowStep): string =>
  plainText(inputs['model']).trim() || plainText(metadata['model']).trim();

/** A template names its model only when the step runs. */
export const isFixedModel = (model: string): boolean => model !== '' && !model.includes('{{');

/** Writes into the draft of a step. Another agent has other models. */
export function chooseAgent(step: WorkflowStep, agentId: string): void {
  if (agentId) step.metadata['providerId'] = agentId;
  else delete step.metadata['providerId'];
  chooseModel(step, '');
}

/** Writes into the draft of a step. Without a model, it takes that of its agent. */
export function chooseModel({ inputs, metadata }: WorkflowStep, model: string): void {
  delete inputs['model'];
  if (model) metadata['model'] = model;
  else delete metadata['model'];
}

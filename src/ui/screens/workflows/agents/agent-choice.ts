import type { WorkflowStep } from '#shared/workflow/definition';

/** Which agent and model the user chose for a step. Both are empty without a choice. */

const textOf = (value: unknown) => (typeof value === 'string' ? value.trim() : '');

export const agentIdOf = ({ metadata }: WorkflowStep): string => textOf(metadata['providerId']);

export const modelOf = ({ inputs, metadata }: WorkflowStep): string =>
  textOf(inputs['model']) || textOf(metadata['model']);

/** A template names its model only when the step runs. */
export const isFixedModel = (model: string): boolean => model !== '' && !model.includes('{{');

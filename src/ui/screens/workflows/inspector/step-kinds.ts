import type { StepType } from '#shared/step-types';
import type { WorkflowStep } from '#shared/workflow/definition';
import { stringInput } from '#shared/workflow/step-inputs';

import { resultKeyPlace } from '../editing/result-keys';
import { stepMeta } from '../step-catalog/step-catalog';

export function isConfigless(type: StepType): boolean {
  const { inputs = [], ownForm } = stepMeta(type);
  return inputs.length === 0 && !ownForm;
}

export const isDatabaseType = (type: StepType): boolean => type.startsWith('DATABASE_');

/** Where the "Output key" is stored, for types that name their result nowhere else. */
export function outputKeyPlace(type: StepType): ReturnType<typeof resultKeyPlace> {
  const place = resultKeyPlace(type);
  const { inputs = [], ownForm } = stepMeta(type);
  const isNamed =
    ownForm === 'settings and result key' || inputs.some(({ key }) => key === place?.key);
  return isNamed ? undefined : place;
}

/** Older steps name their connector as a server. */
export const connectorIdOf = (step: WorkflowStep): string =>
  stringInput(step, 'connectorId') || stringInput(step, 'serverId');

import type { StepType } from '#shared/step-types';

import type { StepHandler } from '../step-kit/step-handler';

type FindStepHandler = (type: StepType) => Promise<StepHandler>;

let find: FindStepHandler | undefined;

/** Steps stand on the highest floor, so the start hands them to the engine. */
export function provideStepHandlers(handlers: FindStepHandler): void {
  find = handlers;
}

export const getStepHandler: FindStepHandler = async (type) => {
  if (!find) throw new Error('The engine has no steps: call provideStepHandlers first.');
  return find(type);
};

import type { StepContext } from '#shared/workflow/step-context';

import type { StepHandler } from '../../step-kit/step-handler';
import { provideStepHandlers } from '../step-handlers';

/** What the steps of a test do, by their ids. Steps that are not named do nothing. */
export type Script = Readonly<Record<string, (context: StepContext) => unknown>>;

let script: Script = {};

/** The engine has these steps as soon as a test imports this file. */
provideStepHandlers(async (type): Promise<StepHandler> => ({
  type,
  async execute({ id }, context) {
    await script[id.split('::')[0] ?? id]?.(context);
  },
}));

export function setScript(steps: Script): void {
  script = steps;
}

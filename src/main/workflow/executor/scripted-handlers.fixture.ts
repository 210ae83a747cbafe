import type { StepContext, StepHandler } from '#shared/workflow/step-context';

/** What the steps of a test do, by their ids. Steps that are not named do nothing. */
export type Script = Readonly<Record<string, (context: StepContext) => unknown>>;

let script: Script = {};

/** Takes the place of the function of that name: `vi.mock('../steps/handlers', …)`. */
export const getStepHandler = async (type: StepHandler['type']): Promise<StepHandler> => ({
  type,
  async execute({ id }, context) {
    await script[id.split('::')[0] ?? id]?.(context);
  },
});

export function setScript(steps: Script): void {
  script = steps;
}

import { STEP_TYPES } from '#shared/step-types';
import { STEPS } from '#shared/steps/steps';

/** Step types that cannot run without a configured AI agent. */
export const STEP_TYPES_REQUIRING_AI: ReadonlySet<string> = new Set(
  STEP_TYPES.filter((type) => STEPS[type].agent === 'required'),
);

/** What these rules read of a step. */
interface StepOutline {
  readonly type?: string;
  readonly enabled?: boolean;
  readonly branches?: readonly { readonly steps?: readonly StepOutline[] }[];
  readonly loopBody?: readonly StepOutline[];
}

export function stepRequiresAi(step: StepOutline): boolean {
  return (
    step.enabled !== false && step.type !== undefined && STEP_TYPES_REQUIRING_AI.has(step.type)
  );
}

/** Whether any step that can run needs an agent. Nothing inside a disabled step can run. */
export function workflowRequiresAi(workflow: { readonly steps?: readonly StepOutline[] }): boolean {
  return (workflow.steps ?? []).some(
    (step) =>
      stepRequiresAi(step) ||
      (step.enabled !== false &&
        ((step.branches ?? []).some(workflowRequiresAi) ||
          workflowRequiresAi({ steps: step.loopBody }))),
  );
}

/** The same for a stored definition. One that cannot be read might need an agent, so it does. */
export function workflowJsonRequiresAi(json: string | null | undefined): boolean {
  if (!json) return false;
  try {
    return workflowRequiresAi(JSON.parse(json));
  } catch {
    return true;
  }
}

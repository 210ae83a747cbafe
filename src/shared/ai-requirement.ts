import type { StepType } from '#shared/step-types';

export const AI_NOT_CONFIGURED_CODE = 'AI_NOT_CONFIGURED';
export const AI_NOT_CONFIGURED_MESSAGE =
  'No AI agent is configured. Add an agent on the AI Agents page and test it so Orvane can verify a working model.';

/** Step types that cannot run without a configured AI agent. */
export const STEP_TYPES_REQUIRING_AI: ReadonlySet<string> = new Set<StepType>([
  'AI_PROMPT_ANALYSIS',
  'AI_TRANSFORM',
  'IMPLEMENTATION_PLAN',
  'TASK_GENERATION',
  'TASK_EXECUTION',
  'AGENTIC_CODING',
  'AGENT_ROUTER',
  'SWARM_ORCHESTRATION',
  'BUG_FIXING',
  'RAG_GENERATE',
  'DOCUMENT_CLASSIFY',
  'STRUCTURED_EXTRACT',
]);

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

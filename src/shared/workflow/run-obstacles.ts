import { stepRequiresAi } from '#shared/ai-requirement';
import { LOST_SECRET } from '#shared/records/secret';
import type { WorkflowDefinition, WorkflowStep } from '#shared/workflow/definition';
import { secretNamesIn } from '#shared/workflow/secret-names';
import { allSteps } from '#shared/workflow/step-tree';

/** What keeps a valid workflow from running here and now. */
export interface RunObstacle {
  readonly kind: 'agent' | 'secret' | 'reference';
  /** A sentence that says what is missing and what to do about it. */
  readonly reason: string;
  /** None when it is about the whole workflow. */
  readonly step?: Pick<WorkflowStep, 'id' | 'name'>;
  /** Of the secret that is missing. */
  readonly secret?: string;
}

/** What a run finds on this machine. */
export interface RunSurroundings {
  readonly hasAgent: boolean;
  hasSecret(name: string): boolean;
  /** It is stored, but can't be read here. */
  isSecretLost?(name: string): boolean;
}

/** The steps that a run can come to: disabled ones are gone, with all that they hold. */
export function enabledSteps(steps: readonly WorkflowStep[]): WorkflowStep[] {
  return steps
    .filter(({ enabled }) => enabled)
    .map((step) => ({
      ...step,
      ...(step.branches && {
        branches: step.branches.map((lane) => ({ ...lane, steps: enabledSteps(lane.steps) })),
      }),
      ...(step.loopBody && { loopBody: enabledSteps(step.loopBody) }),
    }));
}

/** What keeps one step from running, without the steps inside it. */
export function stepObstacles(
  step: WorkflowStep,
  { hasAgent, hasSecret, isSecretLost }: RunSurroundings,
): RunObstacle[] {
  const { id, name, branches } = step;
  const found: Omit<RunObstacle, 'step'>[] = [];
  if (!hasAgent && stepRequiresAi(step)) {
    found.push({ kind: 'agent', reason: 'It needs an AI agent, and none is set up yet.' });
  }
  const conditions = branches?.map(({ condition }) => condition);
  for (const secret of secretNamesIn([{ ...step, branches: [], loopBody: [] }, conditions])) {
    if (hasSecret(secret)) continue;
    if (isSecretLost?.(secret)) {
      found.push({ kind: 'secret', reason: `Its secret "${secret}" ${LOST_SECRET}` });
      continue;
    }
    found.push({
      kind: 'secret',
      secret,
      reason: `It needs the secret "${secret}", which is not set.`,
    });
  }
  return found.map((obstacle) => ({ ...obstacle, step: { id, name } }));
}

/** Everything that keeps a workflow from running, step by step. */
export const workflowObstacles = (
  { steps }: Pick<WorkflowDefinition, 'steps'>,
  surroundings: RunSurroundings,
): RunObstacle[] =>
  allSteps(enabledSteps(steps)).flatMap((step) => stepObstacles(step, surroundings));

/** In one sentence for each obstacle, the secrets together. */
export function describeObstacles(obstacles: readonly RunObstacle[]): string {
  const secrets = [...new Set(obstacles.flatMap(({ secret }) => secret ?? []))].sort();
  const others = obstacles
    .filter(({ secret }) => secret === undefined)
    .map(({ step, reason }) => (step ? `Step "${step.name}" cannot run: ${reason}` : reason));
  const missing = `This workflow needs secrets that are not configured yet: ${secrets.join(', ')}. Open the workflow's Secrets tab and add them before running.`;
  return [...new Set(others), ...(secrets.length > 0 ? [missing] : [])].join(' ');
}

/*
 * Judges a step from its configuration and its place in the workflow, without running it. Schema
 * violations, obstacles to a run and an agent error make it fail; a lesser agent problem, inputs
 * that no earlier step offers and an unfavourable place only warn. The result also lists what the
 * step reads and produces, for display next to the verdict.
 */
import type { WorkflowDefinition, WorkflowStep } from '#shared/workflow/definition';
import { stepObstacles } from '#shared/workflow/run-obstacles';
import { validateWorkflowStepInputs } from '#shared/workflow/workflow-schema';

import { isControlType } from '../editing/step-lifecycle';
import { contractFor, usualReads } from '../variables/step-contract';
import { variablesForStep } from '../variables/step-variables';

export type DryRunStatus = 'pass' | 'warn' | 'fail';

/** What can be told about a step without running it. */
export interface DryRunResult {
  readonly status: DryRunStatus;
  readonly summary: string;
  readonly errors: readonly string[];
  readonly warnings: readonly string[];
  readonly reads: readonly string[];
  readonly produces: readonly string[];
  readonly availableInputCount: number;
}

/** Where the step stands, and who runs it. */
export interface StepSetting {
  readonly workflow: WorkflowDefinition;
  /** The steps around it, outermost first. */
  readonly containers: readonly WorkflowStep[];
  readonly agent: { readonly status: 'warning' | 'error' | undefined; readonly hint: string };
}

const SUMMARIES: Readonly<Record<DryRunStatus, string>> = {
  pass: 'Step dry-run passed. Configuration and data contract look ready.',
  warn: 'Step dry-run completed with warnings.',
  fail: 'Step dry-run failed. Fix the required inputs before saving or running.',
};

export function checkStep(step: WorkflowStep, setting: StepSetting): DryRunResult {
  const { workflow, agent } = setting;
  const contract = contractFor(step);
  // Reported as they are; the warnings about inputs go by usualReads of the step type instead.
  const reads = contract.reads.map(({ token }) => token);
  const produces = contract.produces.map(({ token }) => token);
  const groups = variablesForStep(workflow, step.id);
  // A set, so a token offered by several groups counts once in availableInputCount.
  const available = new Set(groups.flatMap(({ items }) => items.map(({ token }) => token)));

  const errors = validateWorkflowStepInputs(step).map(({ message }) => message);
  // Its agent is known here in more detail, and its secrets only to the main process.
  const surroundings = { hasAgent: true, hasSecret: () => true };
  // With these surroundings, a lack of agent or secrets is not reported here; the agent's own
  // status is added next.
  errors.push(...stepObstacles(step, surroundings).map(({ reason }) => reason));
  if (agent.status === 'error') errors.push(agent.hint);
  // The order is kept for the reader: agent first, then inputs, then place. With "results.plan" on
  // offer, both "results" and "results.plan.steps" would match it, but "results.planner" would
  // not, as the prefix has to end at a dot.
  const warnings = [
    ...(agent.status === 'warning' ? [agent.hint] : []),
    ...usualReads(step.type)
      .map(({ token }) => token)
      .filter((token) => !isWholeNamespace(token) && !isAvailable(token, available))
      .map(
        (token) =>
          `Input "${token}" is not available before this step in the current canvas context.`,
      ),
    ...placeWarnings(step, setting, produces),
  ];
  // Errors outrank warnings: one error and two warnings give 'fail', and the warnings are still
  // returned.
  const status = errors.length > 0 ? 'fail' : warnings.length > 0 ? 'warn' : 'pass';
  const summary = SUMMARIES[status];
  const availableInputCount = available.size;
  return { status, summary, errors, warnings, reads, produces, availableInputCount };
}

/** A name such as "results" stands for whatever is there, be it nothing. */
const isWholeNamespace = (token: string) => !token.includes('.');

/** Also as a part of something available, or as what holds it. */
const isAvailable = (token: string, available: ReadonlySet<string>) =>
  available.has(token) ||
  [...available].some((other) => token.startsWith(`${other}.`) || other.startsWith(`${token}.`));

/**
 * Yields nothing for a step in good order. The conditions after the first pair are independent, so
 * several messages can come from one step.
 */
function* placeWarnings(
  step: WorkflowStep,
  { containers }: StepSetting,
  produces: readonly string[],
): Generator<string> {
  const isControl = isControlType(step.type);
  // Containers run from the outermost inwards, so this finds the innermost disabled one. If A
  // holds B and both are off, B is named.
  const disabled = containers.findLast(({ enabled }) => !enabled);
  // A step that is off itself gets just this message, whatever its containers are.
  if (!step.enabled) yield 'This step is disabled and will be skipped during execution.';
  else if (disabled) {
    yield `This step is unreachable because parent step "${disabled.name}" is disabled.`;
  }
  if (produces.length === 0 && !isControl) {
    yield 'This step does not publish a result key for later steps.';
  }
  // A missing list of branches counts the same as an empty one.
  if (isControl && !step.branches?.length) {
    yield 'This control step has no branch lanes configured.';
  }
  if (step.type === 'LOOP_STEPS' && !step.loopBody?.length) {
    yield 'This loop has no steps to run per item — add at least one step inside it.';
  }
}

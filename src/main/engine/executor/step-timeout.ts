import { ENGINE_DEFAULTS } from '#shared/engine-defaults';
import type { StepType } from '#shared/step-types';
import { STEP_TIMEOUT_MINIMUM_BY_TYPE } from '#shared/steps/step-tables';
import type { WorkflowStep } from '#shared/workflow/definition';
import { parseJson } from '#shared/workflow/json-value';
import type { StepContext } from '#shared/workflow/step-context';

import { approvalTimeoutMs, swarmApprovalTimeoutMs } from '../../step-kit/approval-timeout';
import { delaySeconds } from '../../step-kit/delay-seconds';
import { StepInputs } from '../../step-kit/step-inputs';

/** What a step that waits on purpose has beyond its wait. */
const MARGIN_SECONDS = 5;

const MAX_GATES_BETWEEN_AGENTS = 11;

/** How long one attempt may take, in seconds. A step can ask for more than its type needs, not for less. */
export function stepTimeoutSeconds(step: WorkflowStep, context: StepContext): number {
  return Math.max(
    step.timeoutSeconds || ENGINE_DEFAULTS.stepTimeoutSeconds,
    STEP_TIMEOUT_MINIMUM_BY_TYPE[step.type] ?? 0,
    intendedWaitSeconds(step, context),
  );
}

/** How long the step waits because it is told to. */
function intendedWaitSeconds(step: WorkflowStep, context: StepContext): number {
  try {
    return WAITS[step.type]?.(step, context) ?? 0;
  } catch {
    // An input that cannot be read fails the step itself, with the reason.
    return 0;
  }
}

const WAITS: Readonly<
  Partial<Record<StepType, (step: WorkflowStep, context: StepContext) => number>>
> = {
  HUMAN_APPROVAL: (step, context) => approvalTimeoutMs(step, context) / 1000 + MARGIN_SECONDS,

  SWARM_ORCHESTRATION(step, context) {
    const inputs = new StepInputs(step.inputs, context);
    const agents = countAgents(inputs.written('agents'));
    const gates = {
      none: 0,
      'before-final': 1,
      'between-agents': Math.min(Math.max(agents - 1, 0), MAX_GATES_BETWEEN_AGENTS),
    };
    const mode = inputs.choice('approvalMode', ['before-final', 'between-agents'], 'none');
    if (mode === 'none') return 0;
    const gateSeconds = swarmApprovalTimeoutMs(step, context) / 1000 + MARGIN_SECONDS;
    return (STEP_TIMEOUT_MINIMUM_BY_TYPE.SWARM_ORCHESTRATION ?? 0) + gates[mode] * gateSeconds;
  },

  DELAY: (step, context) => delaySeconds(new StepInputs(step.inputs, context)) + MARGIN_SECONDS,

  LOOP_STEPS: (_step, { workflow }) =>
    (workflow.timeoutMinutes || ENGINE_DEFAULTS.workflowTimeoutMinutes) * 60,
};

function countAgents(written: string): number {
  const list = written.startsWith('[') ? parseJson(written) : undefined;
  return Array.isArray(list)
    ? list.length
    : written.split('\n').filter((line) => line.trim()).length;
}

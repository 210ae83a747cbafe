/*
 * Describes who asks: settings of the run win field by field, and the task's id and name or
 * 'workflow' fill the gaps.
 */
import type { AgentRequestSettings } from '#shared/agent/run-hooks';
import type { StepContext } from '#shared/workflow/step-context';

interface Asker extends Required<Omit<AgentRequestSettings, 'approvalTimeoutMs'>> {
  readonly signal: AbortSignal;
}

/** Who asks when the agent of a run asks. */
export const askerOf = ({ agentRequests, task, signal }: StepContext): Asker => ({
  scopeId: agentRequests?.scopeId ?? task.id,
  surface: agentRequests?.surface ?? 'workflow',
  context: agentRequests?.context ?? task.name,
  signal,
});

import { type AgentPermissionPolicy, isCommandAllowed } from '#shared/agent/permissions';
import { WorkflowBlockedError } from '#shared/workflow/errors';
import type { StepContext } from '#shared/workflow/step-context';

import { createLazySandboxResolver, runCommand } from './run-command';

/**
 * Runs a command that a quality gate names, under the command policy of the agent whose work it
 * checks. Nobody is asked: what the policy does not allow fails.
 */
export async function runPolicyCheckedCommand(
  command: string,
  folder: string,
  context: StepContext,
  policy: AgentPermissionPolicy,
  timeoutMs?: number,
): Promise<string> {
  if (!isCommandAllowed(policy, command)) {
    throw new WorkflowBlockedError(
      `Project quality gate blocked command "${command}" by the command policy.`,
    );
  }
  return runCommand(command, folder, context, createLazySandboxResolver(context), timeoutMs);
}

import { type AgentPermissionPolicy, isCommandAllowed } from '#shared/agent/permissions';
import { WorkflowBlockedError } from '#shared/workflow/errors';
import type { StepContext } from '#shared/workflow/step-context';

import { scriptRefusal } from '../../guard/script-refusal';
import { createLazySandboxResolver, runCommand } from './run-command';

/** A module may use the wrapper script of the project around it, as the project itself does. */
const WRAPPER_ABOVE = /^(?:\.\.[\\/])+(?=(?:mvnw|gradlew)(?:\.cmd|\.bat)?\s)/;

/** Whether the command policy lets a quality gate run this. */
export const isCommandPermitted = (policy: AgentPermissionPolicy, command: string): boolean =>
  isCommandAllowed(policy, command.replace(WRAPPER_ABOVE, './'));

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
  env: Readonly<Record<string, string>> = {},
): Promise<string> {
  if (!isCommandPermitted(policy, command)) {
    throw new WorkflowBlockedError(
      `Project quality gate blocked command "${command}" by the command policy.`,
    );
  }
  const refused = await scriptRefusal({ command }, context, policy);
  if (refused) throw new WorkflowBlockedError(refused);
  const resolveSandbox = createLazySandboxResolver(context);
  return runCommand(command, folder, context, resolveSandbox, timeoutMs, { env });
}

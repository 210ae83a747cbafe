/*
 * Judges an agent's action in a fixed order: mode and tool set, the names of its paths, scripts
 * changed during the run, the command itself, and last the user's word on a change. The helpers
 * for scope and paths return a sentence or undefined, and the first sentence becomes a
 * WorkflowBlockedError. The old contents of script files go into the context, where the script
 * check finds them when a later command comes. The caller must wait for the result before carrying
 * out the action, because those contents are read from disk.
 */
import { relative, sep } from 'node:path';

import {
  type AgentAction,
  describeAgentAction,
  factsOf,
  isIncomplete,
} from '#shared/agent/actions';
import type { CommandVerdict } from '#shared/agent/commands/command-safety';
import { isProtectedPath } from '#shared/agent/path-patterns';
import {
  type AgentPermissionPolicy,
  describeCommandPolicy,
  isCommandAllowed,
  isToolAllowed,
  judgeCommand,
} from '#shared/agent/permissions';
import type { ApprovalMode } from '#shared/agent/policy';
import { immutablePathRefusal } from '#shared/agent/texts';
import { WorkflowBlockedError } from '#shared/workflow/errors';
import type { StepContext } from '#shared/workflow/step-context';

import { safeResolve } from '../safe-resolve';
import { assertAllChangeable } from '../tools/files/changes';
import { escalateCommand, reviewAction } from './approvals';
import { keepScripts, scriptRefusal } from './script-refusal';

/**
 * Lets an action through, waits for the user's word where the policy wants it, or fails with a
 * sentence that tells the model what it may do instead.
 */
export async function assertAgentActionAllowed(
  policy: AgentPermissionPolicy,
  action: AgentAction,
  context: StepContext,
): Promise<void> {
  // Passes before any check, so neither mode nor tool set can keep the agent from ending.
  if (action.action === 'finish') return;
  // Read once, so the scope check and the question below go by the same mode even if the user
  // switches in between.
  const mode = currentApprovalMode(policy);
  const refusal =
    scopeRefusal(policy, action, mode) ?? pathRefusal(policy, action, context.workspaceDir);
  if (refusal) throw new WorkflowBlockedError(refusal);
  // Comes after the refusals but before any question, so nobody is asked about an action that
  // lacks its details.
  if (isIncomplete(action)) return;

  const { command = '' } = action;
  if (action.action === 'run_command') {
    // Comes before the check of the command, because `npm test` may be allowed by itself and still
    // run a script the agent has rewritten.
    const refused = await scriptRefusal(action, context, policy);
    if (refused) throw new WorkflowBlockedError(refused);
  }
  if (action.action === 'run_command' && !isCommandAllowed(policy, command)) {
    const { verdict, reason } = judge(policy, action);
    if (policy.commandPolicy === 'safe' && verdict === 'unknown') {
      // Returning here spares the user a second question about the same command further down.
      return escalateCommand(policy, action, context, reason);
    }
    throw new WorkflowBlockedError(
      `Command "${command}" was not run: ${reason} ${describeCommandPolicy(policy)}`,
    );
  }
  if (mode === 'review' && changesThings(action) && !context.skills?.preApproves(action)) {
    // Runs before the question, so an action it throws on never reaches the user.
    await assertAllChangeable({ policy, action, root: context.workspaceDir });
    await reviewAction(action, context);
  }
  // Runs last, so contents are kept only for a change that has passed, and still before the tool
  // writes.
  if (changesThings(action)) await keepScripts(action, context);
}

/**
 * Commands count as changes too, which is why the read-only mode blocks `npm test`.
 */
const changesThings = (action: AgentAction): boolean => factsOf(action).effect === 'changes';

function currentApprovalMode(policy: AgentPermissionPolicy): ApprovalMode {
  try {
    // The live mode makes a switch by the user count from the next action. If there is none or
    // reading it fails, the mode the policy was built with holds.
    return policy.liveApprovalMode?.() ?? policy.approvalMode;
  } catch {
    return policy.approvalMode;
  }
}

/** All that the user can change while the agent works. As long as it is the same, refusals hold. */
export const policyStand = (policy: AgentPermissionPolicy): string =>
  [currentApprovalMode(policy), ...policy.commandAllowlist].join('\n');

/** In the background a server is what was asked for, so the user decides. */
function judge(
  policy: AgentPermissionPolicy,
  { command = '', background }: AgentAction,
): CommandVerdict {
  const verdict = judgeCommand(policy, command);
  return background && verdict.isServer
    ? { verdict: 'unknown', reason: 'It starts a service that keeps running.' }
    : verdict;
}

function scopeRefusal(
  policy: AgentPermissionPolicy,
  action: AgentAction,
  mode: ApprovalMode,
): string | undefined {
  const described = describeAgentAction(action);
  // Checked before the tool set, so listing a tool there does not lift the read-only mode.
  if (mode === 'readOnly' && changesThings(action)) {
    return `Agentic coding is configured as read-only and blocked ${described}.`;
  }
  return isToolAllowed(policy, action.action)
    ? undefined
    : `Agentic coding blocked ${described} because "${action.action}" is not in the allowed tool set.`;
}

/** Goes by the names of the paths alone. The file tools see what stands there, and where it leads. */
function pathRefusal(
  { protectedPaths, immutablePaths }: AgentPermissionPolicy,
  action: AgentAction,
  root: string,
): string | undefined {
  const { path, new_path: newPath } = action;
  const { effect, isForFiles, fields } = factsOf(action);
  const described = describeAgentAction(action);
  const isIn = (patterns: readonly string[], target: string) =>
    isProtectedPath(placeOf(root, target), patterns);

  // Only opening a file counts here: listing `.git` passes, while reading `.env` does not.
  const opensFile = effect === 'reads' && isForFiles;
  if (opensFile && path && !isSkillFile(path) && isIn(protectedPaths, path)) {
    return `Agentic coding blocked ${described} because "${path}" matches a protected path.`;
  }
  if (effect !== 'changes') return undefined;
  // Immutable paths come first, so a path on both lists gets the sentence for the permanent rule.
  if (path && isIn(immutablePaths, path)) return immutablePathRefusal(path, described);
  if (path && isIn(protectedPaths, path)) {
    return `Agentic coding blocked ${described} because "${path}" is protected from changes.`;
  }
  // A rename needs both ends checked: `a` is free to change, but `server.pem` as its destination
  // is not.
  if (!fields.includes('new_path') || !newPath) return undefined;
  if (isIn(immutablePaths, newPath)) return immutablePathRefusal(newPath, described);
  return isIn(protectedPaths, newPath)
    ? `Agentic coding blocked ${described} because destination "${newPath}" matches a protected path.`
    : undefined;
}

/**
 * Such paths skip the check for reading only; a change to one is still compared with the patterns.
 */
const isSkillFile = (path: string): boolean => /^skill:\/\//i.test(path);

/** The path below the workspace, or the path as written when it leads elsewhere: no tool takes it. */
function placeOf(root: string, path: string): string {
  try {
    // `src/../.ENV` becomes `.ENV`, so a detour does not hide the name. Patterns use forward
    // slashes, hence the replacement on Windows.
    return relative(root, safeResolve(root, path)).replaceAll(sep, '/');
  } catch {
    return path;
  }
}

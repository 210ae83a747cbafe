/*
 * Asks the user about an agent's action and turns the answer into either a normal return or a
 * WorkflowBlockedError. One path reviews actions in general, the other handles commands outside
 * the policy. Both remember "similar" approvals in the same set in the context's bag, so a kind
 * approved on one path is not asked about again on the other.
 */
import { type AgentAction, describeAgentAction, factsOf } from '#shared/agent/actions';
import { commandFamily } from '#shared/agent/commands/command-family';
import { type AgentPermissionPolicy, describeCommandPolicy } from '#shared/agent/permissions';
import { splitPolicyList } from '#shared/agent/policy';
import type { ApprovalOutcome } from '#shared/agent/requests';
import { WorkflowBlockedError } from '#shared/workflow/errors';
import type { StepContext } from '#shared/workflow/step-context';

import { logAgent } from '../log-agent';
import { agentRequestService } from '../requests/agent-request-service';
import { askerOf } from '../requests/asker';
import { textChangeOf } from './text-change';

const COMMAND_ESCALATION_TIMEOUT_MS = 5 * 60_000;

/** Waits until the user lets an action through, and fails when the user does not. */
export async function reviewAction(action: AgentAction, context: StepContext): Promise<void> {
  const kind = approvalKind(action);
  const approved = approvedKinds(context);
  // An action without a kind cannot be remembered, so it is asked about each time.
  if (kind && approved.has(kind.key)) return;

  const described = describeAgentAction(action);
  logAgent(context, 'status', 'Waiting for approval', described);
  const outcome = await agentRequestService.requestApproval({
    ...askerOf(context),
    action: action.action,
    description: described,
    path: action.path,
    command: action.command,
    change: await textChangeOf(action, context.workspaceDir),
    similarLabel: kind?.label,
    timeoutMs: context.agentRequests?.approvalTimeoutMs,
  });
  // A plain approval covers this one action and leaves nothing behind for the next.
  if (outcome === 'approve') return;
  // What is left here is a refusal, a timeout, a cancellation, or a "similar" answer for an action
  // that has no kind. The message goes on to suggest how the agent may proceed.
  if (outcome !== 'approve_similar' || !kind) {
    throw new WorkflowBlockedError(
      `${whyNot(outcome, NOT_APPROVED)}: ${described}. Choose a different approach, or ask_user what they would prefer.`,
    );
  }
  approved.add(kind.key);
  logAgent(context, 'status', 'Approved for this run', kind.label);
}

/** Lets the user decide on a command that the "safe" policy does not know. */
export async function escalateCommand(
  policy: AgentPermissionPolicy,
  action: AgentAction,
  context: StepContext,
  reason: string,
): Promise<void> {
  const command = (action.command ?? '').trim();
  const kind = approvalKind(action);
  const approved = approvedKinds(context);
  if (kind && approved.has(kind.key)) return;

  logAgent(context, 'status', 'Asking to run a command the policy does not cover', command);
  // The entry is the command's family, not the full command, so a lasting approval reaches further
  // than the line shown.
  const entry = commandFamily(command);
  const outcome = await agentRequestService.requestApproval({
    ...askerOf(context),
    action: action.action,
    description: `The agent wants to run a command the Safe command policy does not cover: ${reason}`,
    command,
    similarLabel: kind?.label,
    alwaysLabel: entry && policy.allowCommandForAgent && `\`${entry}\``,
    timeoutMs: COMMAND_ESCALATION_TIMEOUT_MS,
  });
  if (outcome === 'approve') return;
  if (outcome === 'approve_similar' && kind) {
    approved.add(kind.key);
  } else if (outcome === 'approve_always' && entry && policy.allowCommandForAgent) {
    policy.allowCommandForAgent(entry);
    // Storing the entry serves later runs; the policy object in hand is changed as well, so that
    // the current run knows the entry without loading the policy again.
    policy.commandAllowlist = splitPolicyList([...policy.commandAllowlist, entry]);
    logAgent(context, 'status', 'Command allowed for this agent from now on', entry);
  } else {
    throw new WorkflowBlockedError(
      `Command "${command}" was not run: ${whyNot(outcome, NOT_RUN)}. ${describeCommandPolicy(policy)}`,
    );
  }
}

/** What one approval can cover; undefined for what is asked each time. */
const approvalKind = (action: AgentAction) => factsOf(action).approval?.similar(action);

/**
 * The set is created on first use and kept in the bag, so approvals last as long as that bag does.
 */
const approvedKinds = ({ bag }: StepContext): Set<string> => (bag.agentApprovedKinds ??= new Set());

interface Reasons {
  readonly timeout: string;
  readonly cancelled: string;
  readonly declined: string;
}

/**
 * Any outcome other than a timeout or a cancellation is worded as the user's refusal.
 */
const whyNot = (outcome: ApprovalOutcome, reasons: Reasons): string =>
  outcome === 'timeout' || outcome === 'cancelled' ? reasons[outcome] : reasons.declined;

const NOT_APPROVED: Reasons = {
  timeout: 'The approval request expired without an answer',
  cancelled: 'The run was cancelled while waiting for approval',
  declined: 'The user rejected this action',
};

const NOT_RUN: Reasons = {
  timeout: 'Nobody answered the request to run it',
  cancelled: 'The run was cancelled',
  declined: 'The user declined it',
};

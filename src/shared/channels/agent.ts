import type { AgentActivityEvent } from '#shared/agent/activity';
import type { AgentPolicy } from '#shared/agent/policy';
import { type AgentRequest, APPROVAL_DECISIONS } from '#shared/agent/requests';
import { answers, carries, commandGroup, eventGroup, takes } from '#shared/commands/declare';
import { agenticPolicySchema, approvalModeSchema } from '#shared/commands/inputs/agent-policy';
import { z } from '#shared/commands/schema-language';
import type { ProviderStats } from '#shared/records/provider';

export const events = eventGroup({
  /** A new approval or question that an agent needs the user to answer. */
  agentRequest: carries<AgentRequest>(),
  /**
   * Progress of a running agent: model output, selected steps, executed commands and their output.
   */
  agentActivity: carries<AgentActivityEvent>(),
  /** An approval or question of an agent is no longer open (answered, expired or cancelled). */
  agentRequestResolved: carries<{ readonly id: string; readonly scopeId: string }>(),
});

/** Approvals and questions raised by agents, what agents may do, and what they did. */
export const commands = commandGroup('agent', {
  approveAction: {},
  rejectAction: {},
  pendingRequests: {},
  answerRequest: {},
  setApprovalMode: {},
  checkCommand: {},
  stats: {},
});

const taskSchema = () => z.object({ taskId: z.string() });

export const contracts = () => ({
  /** Answers the approval that the task waits for, if there is one. */
  approveAction: takes(taskSchema).answers<{ readonly ok: true }>(),
  rejectAction: takes(taskSchema).answers<{ readonly ok: true }>(),
  /** All that are shown, or those of one scope. */
  pendingRequests: takes(() => z.object({ scopeId: z.string().max(200).optional() })).answers<
    readonly AgentRequest[]
  >(),
  /** Answers whether the request was still open. */
  answerRequest: takes(() =>
    z.object({
      requestId: z.string().min(1).max(100),
      decision: z.enum(APPROVAL_DECISIONS).optional(),
      choices: z.array(z.string().max(100)).max(20).optional(),
      text: z.string().max(10_000).optional(),
      skipped: z.boolean().optional(),
    }),
  ).answers<{ readonly answered: boolean }>(),
  /** Answers the agent's whole policy after the change. */
  setApprovalMode: takes(() =>
    z.object({ providerId: z.string().min(1).max(200), approvalMode: approvalModeSchema() }),
  ).answers<AgentPolicy>(),
  /** Says what a policy, saved or not, makes of a command. */
  checkCommand: takes(() =>
    z.object({ policy: agenticPolicySchema(), command: z.string().max(2000) }),
  ).answers<{ readonly allowed: boolean; readonly reason: string }>(),
  stats: answers<{
    readonly providers: readonly ProviderStats[];
    readonly totals: Pick<ProviderStats, 'runs' | 'tokensTotal' | 'errors' | 'rateLimits'>;
  }>(),
});

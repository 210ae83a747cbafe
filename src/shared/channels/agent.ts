import { z } from 'zod';

import type { AgentActivityEvent } from '#shared/agent/activity';
import type { AgentPolicy } from '#shared/agent/policy';
import type { AgentRequest } from '#shared/agent/requests';
import {
  answers,
  carries,
  commandGroup,
  eventGroup,
  notYet,
  takes,
} from '#shared/commands/declare';
import { approvalModeSchema } from '#shared/commands/inputs/agent-policy';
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

export const contracts = () => ({
  approveAction: notYet('Answering agents'),
  rejectAction: notYet('Answering agents'),
  pendingRequests: notYet('Answering agents'),
  answerRequest: notYet('Answering agents'),
  /** Answers the agent's whole policy after the change. */
  setApprovalMode: takes(() =>
    z.object({ providerId: z.string().min(1).max(200), approvalMode: approvalModeSchema() }),
  ).answers<AgentPolicy>(),
  checkCommand: notYet('Answering agents'),
  stats: answers<{
    readonly providers: readonly ProviderStats[];
    readonly totals: Pick<ProviderStats, 'runs' | 'tokensTotal' | 'errors' | 'rateLimits'>;
  }>(),
});

import { z } from 'zod';

import type { AgentPolicy } from '#shared/agent-policy';
import { IPC } from '#shared/channels';
import { answers, takes } from '#shared/commands/declare';
import { approvalModeSchema } from '#shared/commands/inputs/agent-policy';
import type { ProviderStats } from '#shared/records/provider';

/** What agents may do, and what they did. */
export const agentCommands = {
  /** Answers the agent's whole policy after the change. */
  [IPC.agent.setApprovalMode]: takes(() =>
    z.object({ providerId: z.string().min(1).max(200), approvalMode: approvalModeSchema }),
  ).answers<AgentPolicy>(),
  [IPC.agent.stats]: answers<{
    readonly providers: readonly ProviderStats[];
    readonly totals: Pick<ProviderStats, 'runs' | 'tokensTotal' | 'errors' | 'rateLimits'>;
  }>(),
};

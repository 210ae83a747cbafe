import { z } from 'zod';

import { IPC } from '#shared/channels';
import { takes } from '#shared/commands/declare';
import type { AgentRun, AgentRunDetail } from '#shared/records/agent-run';

/** Traces of what agents did. */
export const agentRunCommands = {
  /** Newest first; 50 unless `limit` says otherwise. */
  [IPC.project.observabilityScopeRuns]: takes(() =>
    z.object({
      scopeType: z.enum(['project', 'task']),
      scopeId: z.string(),
      limit: z.int().min(1).max(200).optional(),
    }),
  ).answers<readonly AgentRun[]>(),
  [IPC.project.observabilityRun]: takes(() =>
    z.object({ runId: z.string() }),
  ).answers<AgentRunDetail | null>(),
};

import type { AgentRun, AgentRunDetail } from '#shared/records/agent-run';

import { standIn } from '../standin';

export const agentRunObservatoryService = standIn('The trace of agent runs', () => ({
  listScope: (_scope: AgentRun['scopeType'], _scopeId: string, _limit?: number): AgentRun[] => [],
  detail: (_runId: string): AgentRunDetail | null => null,
}));

/*
 * Relays reads of agent runs to agentRunObservatoryService: the runs of a scope up to a limit, one
 * run in detail, and the build history of models.
 */
import * as channels from '#shared/channels/project-observability';

import { agentRunObservatoryService } from '../../observability/agent-run-observatory-service';
import { routesFor } from '../handle';

export const projectObservabilityRoutes = routesFor(channels, {
  observabilityScopeRuns: ({ scopeType, scopeId, limit }) =>
    agentRunObservatoryService.listScope(scopeType, scopeId, limit),
  observabilityRun: ({ runId }) => agentRunObservatoryService.detail(runId),
  observabilityModelHistory: () => agentRunObservatoryService.modelBuildHistory(),
});

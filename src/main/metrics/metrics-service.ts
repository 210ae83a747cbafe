import type { AnswerOf } from '#shared/commands/commands';

import { standIn } from '../standin';

type HealthState = 'up' | 'degraded' | 'down';

export const metricsService = standIn('The summary of your workspace', () => ({
  dashboard: () => ({
    activeTasks: 0,
    queuedTasks: 0,
    completedTasks: 0,
    failedTasks: 0,
    workflowCount: 0,
    scheduleCount: 0,
    enabledScheduleCount: 0,
    projectCount: 0,
    appCount: 0,
    knowledgeCount: 0,
    connectorCount: 0,
  }),
  /** What is not there yet, such as a provider on the first day, is no fault. */
  health: (): Record<
    'database' | 'scheduler' | 'providers' | 'workers' | 'mcpServers',
    HealthState
  > => ({
    database: 'up',
    scheduler: 'up',
    providers: 'up',
    workers: 'up',
    mcpServers: 'up',
  }),
  agentStats: (): AnswerOf<'agent:stats'> => ({
    providers: [],
    totals: { runs: 0, tokensTotal: 0, errors: 0, rateLimits: 0 },
  }),
}));

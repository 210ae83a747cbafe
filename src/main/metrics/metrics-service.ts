/*
 * Gathers the numbers for the dashboard, the system view, the health display and the agent
 * statistics. Most come straight from repositories or count queries at the moment of the call, and
 * nothing is kept here between calls. Averages and the connector count need helpers of their own,
 * while health and agent statistics are passed on from their modules.
 */
import type { DashboardMetrics, SystemMetrics } from '#shared/channels/metrics';
import { ACTIVE_TASK_STATUSES } from '#shared/task-status';

import { getDb, getRawDb } from '../database/client';
import { knowledgeRepo } from '../database/repos/knowledge-repo';
import { metricsRepo } from '../database/repos/metrics-repo';
import { taskRepo } from '../database/repos/task-repo';
import { appDefinitions } from '../database/schema/apps';
import { projects } from '../database/schema/projects';
import { schedules } from '../database/schema/triggers';
import { workflowDefinitions } from '../database/schema/workflows';
import { clearRecentProviderErrors } from '../providers/gateway/provider-error-log';
import { taskQueue } from '../engine/task-queue';
import { agentStats } from './agent-stats';
import { systemHealth } from './system-health';

/** The figures that the windows show. They are read anew each time, every few seconds: it counts only. */
export const metricsService = {
  // These count records as they stand now, whereas `system` counts recorded samples. So
  // failedTasks here and tasksFailed there may differ.
  dashboard: (): DashboardMetrics => ({
    activeTasks: taskRepo.countByStatus(ACTIVE_TASK_STATUSES),
    queuedTasks: taskRepo.countByStatus(['QUEUED', 'CREATED']),
    completedTasks: taskRepo.countByStatus(['COMPLETED']),
    failedTasks: taskRepo.countByStatus(['FAILED']),
    workflowCount: getDb().count(workflowDefinitions),
    scheduleCount: getDb().count(schedules),
    enabledScheduleCount: getDb().count(schedules, { enabled: true }),
    projectCount: getDb().count(projects),
    appCount: getDb().count(appDefinitions),
    knowledgeCount: knowledgeRepo.count(),
    connectorCount: countUsableConnectors(),
  }),

  system: (): SystemMetrics => ({
    tasksExecuted: metricsRepo.count('tasks.executed'),
    tasksFailed: metricsRepo.count('tasks.failed'),
    // A build counts 1 when it succeeded, and 0 when it failed.
    buildSuccessRate: Math.round(average('build.result') * 1000) / 1000,
    averageExecutionTimeMs: Math.round(average('task.duration.ms')),
    providerUsage: metricsRepo.countLike('provider.usage.'),
    tokenUsage: {
      input: Math.round(metricsRepo.sum('ai.tokens.input')),
      output: Math.round(metricsRepo.sum('ai.tokens.output')),
      total: Math.round(metricsRepo.sum('ai.tokens.total')),
      byProvider: metricsRepo.sumLike('provider.tokens.total.'),
    },
    queueSize: taskQueue.size,
  }),

  health: systemHealth,
  agentStats,

  /** The number of errors and their descriptions go together. */
  clearAgentErrors(): { readonly cleared: number } {
    // If removing the samples throws, the descriptions stay too, so neither is left without the
    // other.
    const cleared = metricsRepo.removeLike('provider.error.');
    clearRecentProviderErrors();
    return { cleared };
  },
};

/** A built-in connector counts once it has its credential, or needs none of those stored here. */
function countUsableConnectors(): number {
  // One true condition is enough. A connector of the user's own passes by its id, even without a
  // credential. A built-in one with `api-key` and no stored value passes none of them. A NULL
  // value does not pass as a credential either, since comparing it yields NULL.
  const row = getRawDb()
    .prepare(
      `SELECT count(*) AS usable FROM api_integrations
       WHERE id NOT GLOB 'builtin-*' OR auth_value <> '' OR auth_type IN ('oauth2', 'none')`,
    )
    .get();
  // An aggregate without grouping yields one row even for an empty table, so the result is then 0.
  return Number(row?.['usable']);
}

/** 0 without samples. */
function average(metric: string): number {
  // Dividing by 1 when nothing was recorded gives 0 / 1 = 0 instead of NaN.
  return metricsRepo.sum(metric) / (metricsRepo.count(metric) || 1);
}

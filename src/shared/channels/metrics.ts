import { SECOND, answers, carries, commandGroup, eventGroup } from '#shared/commands/declare';

export type HealthState = 'up' | 'degraded' | 'down';

/** How each part of the application is. What nobody set up yet is "up": it is no fault. */
export type SystemHealth = Readonly<
  Record<'database' | 'scheduler' | 'providers' | 'workers' | 'mcpServers', HealthState>
>;

/** What the workspace holds. */
export interface DashboardMetrics {
  readonly activeTasks: number;
  readonly queuedTasks: number;
  readonly completedTasks: number;
  readonly failedTasks: number;
  readonly workflowCount: number;
  readonly scheduleCount: number;
  readonly enabledScheduleCount: number;
  readonly projectCount: number;
  readonly appCount: number;
  readonly knowledgeCount: number;
  /** Those that can be used: a built-in one without its credential is not counted. */
  readonly connectorCount: number;
}

/** What was done, as far back as samples are kept. */
export interface SystemMetrics {
  readonly tasksExecuted: number;
  readonly tasksFailed: number;
  /** From 0 to 1. */
  readonly buildSuccessRate: number;
  readonly averageExecutionTimeMs: number;
  /** Answered AI calls, by the name of their samples. */
  readonly providerUsage: Readonly<Record<string, number>>;
  readonly tokenUsage: {
    readonly input: number;
    readonly output: number;
    readonly total: number;
    readonly byProvider: Readonly<Record<string, number>>;
  };
  readonly queueSize: number;
}

/** What this computer has: it decides which local models fit. */
export interface HardwareSummary {
  readonly cpuCount: number;
  readonly totalMemoryBytes: number;
  readonly freeMemoryBytes: number;
  /** In whole gigabytes; null when it cannot be told. */
  readonly gpuVramGb: number | null;
  readonly disk: DiskSpace | null;
}

/** The volume that holds Orvane's data. */
export interface DiskSpace {
  readonly totalBytes: number;
  readonly freeBytes: number;
  readonly low: boolean;
}

export const events = eventGroup({
  /** What the workspace holds, every few seconds while a window can be seen. */
  metricsUpdated: carries<DashboardMetrics>(),
  /** How the application is, at the same times. */
  healthChanged: carries<SystemHealth>(),
  /** Network reachability changed. */
  networkStatusChanged: carries<{ readonly online: boolean }>(),
});

/** Metrics, health, hardware and connectivity. */
export const commands = commandGroup('metrics', {
  clearAgentErrors: {},
  dashboard: {},
  system: {},
  health: {},
  hardware: {},
  checkConnectivity: { slowAfter: 5 * SECOND },
});

export const contracts = () => ({
  /** Forgets the errors of all agents: their number and their descriptions. */
  clearAgentErrors: answers<{ readonly cleared: number }>(),
  dashboard: answers<DashboardMetrics>(),
  system: answers<SystemMetrics>(),
  health: answers<SystemHealth>(),
  hardware: answers<HardwareSummary>(),
  /** Whether anything outside of this computer can be reached. */
  checkConnectivity: answers<boolean>(),
});

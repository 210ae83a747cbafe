/** Written into every workflow definition that the application builds. */
export const WORKFLOW_SCHEMA_VERSION = '1.0.0';

/** The built-in workflow of tasks that name none. */
export const DEFAULT_WORKFLOW_ID = 'default-workflow';

/** CONDITIONAL is known only so that stored definitions that carry it can be read and refused. */
export const EXECUTION_MODES = ['SEQUENTIAL', 'PARALLEL', 'DAG', 'CONDITIONAL'] as const;
export type ExecutionMode = (typeof EXECUTION_MODES)[number];

export const ENGINE_DEFAULTS = {
  /** Retries after the first attempt. */
  maxRetries: 3,
  /** The pause before each attempt; later attempts take the last one. */
  retryBackoffMs: [0, 10_000, 30_000],
  workflowTimeoutMinutes: 120,
  stepTimeoutSeconds: 300,
  maxRepairAttempts: 5,
  maxContextTokens: 100_000,
  mcpToolTimeoutMs: 60_000,
} as const;

export const CONCURRENCY = { maxConcurrentTasks: 3 } as const;

/** Days after which old data goes. */
export const RETENTION = { workspaceDays: 30, logsDays: 90, backupDays: 30 } as const;

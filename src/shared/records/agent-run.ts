/** A trace of what AI agents did for a task or a project. */
export interface AgentRun {
  readonly id: string;
  readonly scopeType: 'project' | 'task';
  readonly scopeId: string;
  readonly projectId: string | null;
  readonly status: 'running' | 'completed' | 'failed' | 'cancelled';
  readonly provider: string | null;
  readonly model: string | null;
  readonly protocol: string | null;
  readonly startedAt: string;
  readonly endedAt: string | null;
  readonly durationMs: number;
  readonly inputTokens: number;
  readonly outputTokens: number;
  readonly eventCount: number;
  readonly failureCategory: AgentFailureCategory | null;
  readonly failureMessage: string | null;
}

export type AgentFailureCategory =
  | 'model_failure'
  | 'step_limit'
  | 'tool_failure'
  | 'verification_failure'
  | 'dependency_blocked'
  | 'policy_denial'
  | 'timeout'
  | 'cancelled'
  | 'unknown';

export interface AgentTraceEvent {
  readonly id: string;
  readonly runId: string;
  readonly parentId: string | null;
  readonly specId: string | null;
  readonly category: string;
  readonly name: string;
  readonly status: string;
  readonly startedAt: string;
  readonly durationMs: number;
  readonly inputTokens: number;
  readonly outputTokens: number;
  readonly attributes: Readonly<Record<string, unknown>>;
}

/** The events stand in the order in which they began. */
export interface AgentRunDetail extends AgentRun {
  readonly events: readonly AgentTraceEvent[];
}

/** How the project builds that ran on a model ended. */
export interface ModelBuildRecord {
  readonly model: string;
  readonly completed: number;
  readonly failed: number;
  /** Of the failed ones, those that the model itself is to blame for. */
  readonly modelFailures: number;
  readonly lastFailureMessage: string | null;
  readonly lastRunAt: string | null;
}

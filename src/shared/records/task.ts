import type { StepType } from '#shared/step-types';
import type { StepStatus, TaskStatus } from '#shared/task-status';

/** A run of a workflow. Times are ISO 8601 texts in UTC. */
export interface Task {
  readonly id: string;
  readonly name: string;
  readonly description: string | null;
  /** Tasks that only hold a folder open for the workspace window say "standalone-project". */
  readonly workflowId: string;
  readonly status: TaskStatus;
  /** How often the task was continued or retried. */
  readonly retryCount: number;
  readonly repositoryUrl: string | null;
  readonly prompt: string | null;
  /** The run's parameters. `appId` names the app whose run this is. */
  readonly input: Readonly<Record<string, unknown>> | null;
  readonly providerId: string | null;
  readonly model: string | null;
  readonly createdAt: string;
  readonly updatedAt: string;
  readonly startedAt: string | null;
  readonly completedAt: string | null;
  readonly errorMessage: string | null;
  /** Checkpoint from which a failed or blocked run resumes. */
  readonly executionState: string | null;
  /** The folder that the user chose to work in; none means a folder that Orvane manages. */
  readonly workspaceRoot: string | null;
  readonly reply: string | null;
  /** What started the task: "user", "assistant", "app", "mcp", "project", or "scheduler:" and an id. */
  readonly source: string | null;
  /** The workflow as it was when the run began. */
  readonly workflowSnapshot: string | null;
  readonly projectId: string | null;
  readonly projectOrder: number | null;
}

/** One step of a task's run, as it went in one attempt. */
export interface TaskStep {
  readonly id: string;
  readonly taskId: string;
  readonly stepName: string;
  readonly stepType: StepType;
  readonly status: StepStatus;
  /** Place in the run, from 1. */
  readonly order: number;
  readonly attempt: number;
  readonly startedAt: string | null;
  readonly completedAt: string | null;
  readonly logs: string | null;
  /** JSON texts. */
  readonly stepInputs: string | null;
  readonly stepOutputs: string | null;
  readonly stateSnapshot: string | null;
}

/** A change of a file in a task's workspace. The hash of a file that is not there is empty. */
export interface FileChangeRecord {
  readonly file: string;
  readonly beforeHash: string;
  readonly afterHash: string;
  readonly timestamp: string;
}

import type { StepType } from '#shared/step-types';
import type { TaskSource } from '#shared/task-source';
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
  /** Checkpoint from which a failed or blocked run resumes. Lists leave it out. */
  readonly executionState: string | null;
  /** The folder that the user chose to work in; none means a folder that Orvane manages. */
  readonly workspaceRoot: string | null;
  readonly reply: string | null;
  readonly source: TaskSource | null;
  /** The workflow as it was when the run began. Lists leave it out. */
  readonly workflowSnapshot: string | null;
  readonly projectId: string | null;
  readonly projectOrder: number | null;
  /** Whether the user has paused it, which a restart does not end. */
  readonly isHeld?: boolean;
}

/** The workflow of tasks that only hold a folder open. They never ran, so no figure counts them. */
export const OPENED_FOLDER_WORKFLOW_ID = 'standalone-project';

/** One step of a task's run, as it went in one attempt. */
export interface TaskStepRecord {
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

/** What exists only in the workspace of a task, and goes when a new run clones again. */
export interface WorkAtRisk {
  readonly files: number;
  readonly commits: number;
}

/** Which ways of running a task again are sound. */
export interface RecoveryPlan {
  readonly taskId: string;
  readonly canResume: boolean;
  readonly hasOriginalSnapshot: boolean;
  readonly completedStepCount: number;
  readonly failedStepName: string | null;
  readonly originalWorkflowVersion: string | null;
  readonly latestWorkflowVersion: string | null;
  readonly latestWorkflowAvailable: boolean;
  readonly recommendedMode: TaskRetryMode;
}

/** What lists can show. */
export const MAX_TASK_NAME_CHARS = 500;

/** How many of the newest tasks a list has, unless it is asked for more. */
export const NEWEST_TASKS = 500;

/** What figures of a period are made of. */
export type TaskOutcome = Pick<
  Task,
  'id' | 'name' | 'status' | 'errorMessage' | 'createdAt' | 'startedAt' | 'completedAt'
>;

export interface TaskOutcomes {
  /** Newest first, and no more than `MOST_OUTCOMES`. */
  readonly tasks: readonly TaskOutcome[];
  /** How many there were in the time of the same length before. */
  readonly before: number;
}

export const MOST_OUTCOMES = 50_000;

/** Goes on after the last good step, or begins again with the workflow of then or of now. */
export const TASK_RETRY_MODES = ['resume', 'restart-original', 'restart-latest'] as const;
export type TaskRetryMode = (typeof TASK_RETRY_MODES)[number];

/** The running output of a task: a server, a page or a program that it made. */
export interface TaskRunState {
  readonly taskId: string;
  readonly status: 'starting' | 'running' | 'stopped' | 'failed';
  readonly label: string;
  /** Where it can be reached, once that is known. */
  readonly url: string | null;
  readonly message: string;
  readonly startedAt: string;
  readonly pid?: number | null;
  /** The latest lines of its output. */
  readonly logs: readonly string[];
}

/** A step that waits until somebody approves or rejects it. */
export interface PendingWorkflowApproval {
  readonly taskId: string;
  readonly workItemId: string;
  readonly message: string;
  /** Milliseconds since the epoch. */
  readonly expiresAt: number;
}

/** How an approval ended: approved or rejected by a person, or without an answer. */
export type ApprovalReason = 'user' | 'rejected' | 'timeout' | 'cancelled';

/** In what form a result is wanted; "auto" takes the best that there is. */
export const TASK_OUTPUT_FORMATS = ['auto', 'html', 'markdown', 'text', 'json'] as const;
export type TaskOutputFormat = (typeof TASK_OUTPUT_FORMATS)[number];

/** What each format is written in. The order is that in which documents are offered. */
export const TASK_OUTPUT_EXTENSIONS: Readonly<
  Record<Exclude<TaskOutputFormat, 'auto'>, readonly string[]>
> = {
  html: ['.html', '.htm'],
  markdown: ['.md', '.markdown'],
  json: ['.json'],
  text: ['.txt'],
};

/** In the place of a path, for the answer of a run. */
export const TASK_ANSWER_PATH = 'Result';

/** Ends a document of which only the beginning was handed out. */
export const CUT_NOTICE = '\n\n… (truncated — file exceeds the 1MB preview limit)';

/** A document that a task's run wrote, or its answer. */
export interface TaskOutputDocument {
  /** Below the workspace folder. */
  readonly path: string;
  readonly content: string;
  readonly format: Exclude<TaskOutputFormat, 'auto'>;
}

import type { StepStatus, TaskStatus } from '#shared/task-status';
import type { JsonRecord } from '#shared/workflow/json-value';

/** The data with which the user tries out one step. */
export interface WorkflowDebugFixture {
  /** What the step sees of its task, such as `message` and `params`. */
  readonly input: JsonRecord;
  /** Results of earlier steps by their result keys. */
  readonly results: JsonRecord;
  /** What the step is taken to give. Later steps see it among their results. */
  readonly pinnedOutput?: JsonRecord;
  readonly updatedAt: string;
}

/** The fixtures of a workflow by step id. */
export type WorkflowDebugFixtures = Readonly<Record<string, WorkflowDebugFixture>>;

/** A run of the workflow in which the step took part. */
export interface WorkflowDebugRun {
  readonly taskId: string;
  readonly taskName: string;
  readonly taskStatus: TaskStatus;
  readonly attempt: number;
  readonly stepStatus: StepStatus;
  readonly completedAt: string | null;
}

/** What came of trying out one step. A step that fails is an answer too. */
export interface WorkflowDebugPreview {
  /** Whether the step ran, or `outputs` is its pinned output. */
  readonly mode: 'pinned' | 'executed';
  /** "blocked" means that the step runs only after the user has confirmed it. */
  readonly status: 'blocked' | 'succeeded' | 'failed';
  /** The results that the step added or changed, without secrets. */
  readonly outputs: JsonRecord;
  readonly logs: readonly string[];
  readonly durationMs: number;
  readonly error?: string;
}

export const TASK_STATUSES = [
  'CREATED',
  'QUEUED',
  'ANALYZING',
  'PLANNING',
  'GENERATING_TASKS',
  'EXECUTING',
  'VERIFYING',
  'FIXING',
  'BLOCKED',
  'PAUSED',
  'COMPLETED',
  'FAILED',
  'CANCELLED',
] as const;
export type TaskStatus = (typeof TASK_STATUSES)[number];

/** The states in which a task counts as running; a paused task still holds its place. */
export const ACTIVE_TASK_STATUSES: readonly TaskStatus[] = [
  'ANALYZING',
  'PLANNING',
  'GENERATING_TASKS',
  'EXECUTING',
  'VERIFYING',
  'FIXING',
  'PAUSED',
];

/** The states of one recorded step of a task. */
export const STEP_STATUSES = [
  'PENDING',
  'RUNNING',
  'SUCCEEDED',
  'FAILED',
  'SKIPPED',
  'CANCELLED',
] as const;
export type StepStatus = (typeof STEP_STATUSES)[number];

import type { StepType } from '#shared/step-types';
import type { TaskStatus } from '#shared/task-status';

/** What the task does while a step of the type runs. Null leaves the task's status as it is. */
const HINTS: Partial<Record<StepType, TaskStatus | null>> = {
  AI_PROMPT_ANALYSIS: 'ANALYZING',
  PDF_ANALYSIS: 'ANALYZING',
  KNOWLEDGE_INGEST: 'ANALYZING',
  KNOWLEDGE_QUERY: 'ANALYZING',
  DOCUMENT_CLASSIFY: 'ANALYZING',
  STRUCTURED_EXTRACT: 'ANALYZING',
  KNOWLEDGE_CLEANUP: 'ANALYZING',
  REPOSITORY_CLONE: 'ANALYZING',
  SECURITY_SCAN: 'ANALYZING',
  GIT_INSPECT: 'ANALYZING',
  IMPLEMENTATION_PLAN: 'PLANNING',
  TASK_GENERATION: 'GENERATING_TASKS',
  TASK_QUEUE_LOAD: 'GENERATING_TASKS',
  HUMAN_APPROVAL: 'PAUSED',
  BUILD_VERIFICATION: 'VERIFYING',
  BUG_FIXING: 'FIXING',
  DESKTOP_ACTION: null,
};

export function stepStatusHint(type: StepType): TaskStatus | null {
  const hint = HINTS[type];
  return hint === undefined ? 'EXECUTING' : hint;
}

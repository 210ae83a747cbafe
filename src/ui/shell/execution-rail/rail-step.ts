import type { TaskStepRecord } from '#shared/records/task';
import type { StepStatus } from '#shared/task-status';

import { readableLog } from '../../kit/activity/readable-log';

const TAIL_LINES = 14;

const SUMMARIES: Record<StepStatus, string> = {
  RUNNING: 'This workflow step is running now.',
  SUCCEEDED: 'This step finished successfully.',
  FAILED: 'This step failed. Open the task details for full logs.',
  CANCELLED: 'This step was stopped before it could finish.',
  SKIPPED: 'This step was skipped by the workflow configuration.',
  PENDING: 'Waiting for the workflow engine to reach this step.',
};

export const tailLogsText = ({ logs }: TaskStepRecord): string =>
  readableLog(logs).slice(-TAIL_LINES).join('\n');

export const stepSummary = ({ status, logs }: TaskStepRecord): string =>
  readableLog(logs).at(-1) ?? SUMMARIES[status];

const TIP_WIDTH = 384;
const EDGE = 12;
const GAP = 8;

/** Where the explanation of a step stands: below it, and within the window. */
export function tipPlace(step: DOMRect, windowWidth: number): { x: number; y: number } {
  return {
    x: Math.max(EDGE, Math.min(step.left, windowWidth - TIP_WIDTH - EDGE)),
    y: step.bottom + GAP,
  };
}

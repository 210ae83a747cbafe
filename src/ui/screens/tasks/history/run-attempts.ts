import type { TaskStepRecord } from '#shared/records/task';
import type { StepStatus } from '#shared/task-status';

import { attemptOf } from '../../../kit/activity/latest-attempt';
import { compareTexts } from '../../../services/compare-texts';

type Steps = readonly TaskStepRecord[];

/** One time that a task ran. */
export interface RunAttempt {
  readonly number: number;
  /** In their order. */
  readonly steps: Steps;
  readonly status: StepStatus;
  readonly startedAt: string | null;
  readonly completedAt: string | null;
  /** How many steps are done, and that in percent. */
  readonly completed: number;
  readonly percent: number;
}

/** Newest first. */
export function runAttempts(steps: Steps): RunAttempt[] {
  const numbers = [...new Set(steps.map(attemptOf))].sort((one, other) => other - one);
  return numbers.map((number) => {
    const own = steps
      .filter((step) => attemptOf(step) === number)
      .sort((one, other) => one.order - other.order);
    const completed = own.filter(isDone).length;
    return {
      number,
      steps: own,
      status: attemptStatus(own),
      startedAt: own.find(({ startedAt }) => startedAt)?.startedAt ?? null,
      completedAt: own.findLast(({ completedAt }) => completedAt)?.completedAt ?? null,
      completed,
      percent: Math.round((completed / own.length) * 100),
    };
  });
}

const isDone = ({ status }: TaskStepRecord): boolean =>
  status === 'SUCCEEDED' || status === 'SKIPPED';

function attemptStatus(steps: Steps): StepStatus {
  const telling = (['RUNNING', 'FAILED', 'CANCELLED'] as const).find((status) =>
    steps.some((step) => step.status === status),
  );
  return telling ?? (steps.every(isDone) ? 'SUCCEEDED' : 'PENDING');
}

/** The steps after which the run's variables were kept, those of the newest attempt first. */
export function checkpoints(steps: Steps): Steps {
  return steps
    .filter(({ stateSnapshot }) => stateSnapshot)
    .sort(
      (one, other) =>
        attemptOf(other) - attemptOf(one) ||
        compareTexts(one.completedAt ?? '', other.completedAt ?? '') ||
        one.order - other.order,
    );
}

type JsonObject = Readonly<Record<string, unknown>>;

/** The object that a JSON text holds. Anything else reads as an empty one. */
export function readObject(json: string | null): JsonObject {
  try {
    return asObject(JSON.parse(json ?? ''));
  } catch {
    return {};
  }
}

/** The variables after a step, and the paths of those that were too large to keep whole. */
export function readSnapshot(json: string | null): { state: JsonObject; truncatedPaths: string[] } {
  const { state, truncatedPaths } = readObject(json);
  return {
    state: asObject(state),
    truncatedPaths: Array.isArray(truncatedPaths)
      ? truncatedPaths.filter((path) => typeof path === 'string')
      : [],
  };
}

function asObject(value: unknown): JsonObject {
  return isObject(value) ? value : {};
}

function isObject(value: unknown): value is JsonObject {
  return typeof value === 'object' && value !== null && !Array.isArray(value);
}

/** The last line that a step wrote, as it was stored. */
export function lastLog({ logs }: TaskStepRecord): string {
  return (logs ?? '').trimEnd().split('\n').at(-1)?.trim() ?? '';
}

import { WORKER_NAMES, type WorkerName } from '#shared/worker-protocol';
import type { WorkflowStep } from '#shared/workflow/definition';
import type { StepContext } from '#shared/workflow/step-context';

import { isWorkerCrash } from '../../workers/worker-crash';
import { workerPool } from '../../workers/worker-pool';

const WORKER_CRASH_RE = /\bworker (\w+) (?:exited|error)/i;

export const isCrashOfWorker = (error: unknown): error is Error =>
  error instanceof Error && (isWorkerCrash(error) || WORKER_CRASH_RE.test(error.message));

/** Gives the step a fresh worker for its next try. */
export function restartCrashedWorker(
  { message }: Error,
  { name }: WorkflowStep,
  { log }: StepContext,
): void {
  const worker = extractCrashedWorkerName(message);
  if (worker) {
    log.warn(
      `Worker "${worker}" crashed during step "${name}"; restarting only that worker and retrying once.`,
    );
    workerPool.restart(worker);
  } else {
    log.warn(
      `Worker crashed during step "${name}" (worker name unknown); restarting all workers and retrying once.`,
    );
    workerPool.restartAll();
  }
}

export function extractCrashedWorkerName(message: string): WorkerName | undefined {
  const name = WORKER_CRASH_RE.exec(message)?.[1]?.toLowerCase();
  return WORKER_NAMES.find((worker) => worker === name);
}

/** A worker process died under a call. */
export class WorkerCrash extends Error {
  override readonly name = 'WorkerCrash';
  readonly isWorkerCrash = true;
  /** Whether other calls died as well. One of them may be to blame for it. */
  wasShared = false;
}

export const isWorkerCrash = (error: unknown): error is WorkerCrash => error instanceof WorkerCrash;

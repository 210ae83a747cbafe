/** A worker process died under a call. */
export class WorkerCrash extends Error {
  override readonly name = 'WorkerCrash';
  readonly isWorkerCrash = true;
}

export const isWorkerCrash = (error: unknown): error is WorkerCrash => error instanceof WorkerCrash;

/**
 * How a step tells the engine that a run ends in another way than by an ordinary failure. A failure
 * that another attempt cannot mend is a `NonRetryableError`.
 */

/** The run was cancelled: no further attempt, no failure notice. */
export class WorkflowCancelledError extends Error {
  override readonly name = 'WorkflowCancelledError';

  constructor() {
    super('Workflow cancelled');
  }
}

/** A person has to act first. The run stops and can resume from here. */
export class WorkflowBlockedError extends Error {
  override readonly name = 'WorkflowBlockedError';
}

/** A reviewer rejected the work. The run ends with the reviewer's words. */
export class WorkflowRejectedError extends Error {
  override readonly name = 'WorkflowRejectedError';
}

import { WorkflowCancelledError } from '#shared/workflow/errors';

import { RunPace, type RunPlace } from '../../human-work/run-pace';

/** A run that is going on, as pause, resume and cancel act on it. Only memory knows of it. */
export class LiveRun {
  readonly #abort = new AbortController();
  #cancelled = false;
  #superseded = false;
  /** Those who wait for the end of a pause. */
  #pause: PromiseWithResolvers<void> | null = null;
  readonly pace: RunPace;

  constructor(place?: (signal: AbortSignal) => RunPlace) {
    this.pace = new RunPace(place?.(this.signal));
  }

  get signal(): AbortSignal {
    return this.#abort.signal;
  }

  get isCancelled(): boolean {
    return this.#cancelled;
  }

  get isPaused(): boolean {
    return this.#pause !== null;
  }

  /** Whether the task belongs to another run by now, so that this one must not touch it any more. */
  get isSuperseded(): boolean {
    return this.#superseded;
  }

  pause(): void {
    this.#pause ??= Promise.withResolvers();
  }

  /** Lets everybody go on who waits for it. */
  resume(): void {
    this.#pause?.resolve();
    this.#pause = null;
  }

  async waitIfPaused(): Promise<void> {
    while (this.#pause) {
      const { promise } = this.#pause;
      await this.pace.wait(() => promise);
    }
  }

  /** Stops the steps. What waits for the end of a pause goes on and finds the run aborted. */
  abort(): void {
    this.#abort.abort();
    this.resume();
  }

  cancel(): void {
    this.#cancelled = true;
    this.abort();
  }

  supersede(): void {
    this.#superseded = true;
  }
}

export function assertNotCancelled({ isCancelled }: LiveRun): void {
  if (isCancelled) throw new WorkflowCancelledError();
}

import { RunClock } from './run-clock';

/** What lets a run work beside others. */
export interface RunPlace {
  /** Lets another run have it. */
  leave(): void;
  /** Resolves when the run has a place again, or when its signal fires. */
  take(): Promise<void>;
}

/** Between two steps nobody works for a moment. That is no rest. */
const REST_AFTER_MS = 200;

/** The servers that a run calls, and this machine, have other work too. */
const MOST_STEPS_AT_ONCE = 10;

const paces = new Map<string, RunPace>();

/**
 * Knows whether a run works or only waits for people. While it waits, it gives its place to others
 * and its clock stands still. It takes a place again before it goes on.
 */
export class RunPace {
  readonly clock = new RunClock();
  readonly #place: RunPlace | undefined;
  /** Steps at work. */
  #working = 0;
  /** Steps that may begin when others end. */
  readonly #queue: (() => void)[] = [];
  /** Questions that are open, and lanes that are held by a pause. */
  #waiting = 0;
  #restTimer: NodeJS.Timeout | undefined;
  #isResting = false;
  #return: Promise<void> | undefined;

  constructor(place?: RunPlace) {
    this.#place = place;
  }

  /** The pace of a task's run. Work outside of runs has one of its own, and no place to give. */
  static of(taskId: string): RunPace {
    return paces.get(taskId) ?? new RunPace();
  }

  /** Whether somebody has to answer before all of the run goes on. */
  get isWaiting(): boolean {
    return this.#waiting > 0;
  }

  /** Makes this the pace of the task until the returned function is called. */
  follow(taskId: string): () => void {
    paces.set(taskId, this);
    return () => {
      clearTimeout(this.#restTimer);
      if (paces.get(taskId) === this) paces.delete(taskId);
    };
  }

  /** Does the work of one step, as soon as not too many others are at work. */
  async work<Result>(step: () => Promise<Result>): Promise<Result> {
    await this.#goOn();
    while (this.#working >= MOST_STEPS_AT_ONCE) {
      await new Promise<void>((resolve) => this.#queue.push(resolve));
    }
    this.#working++;
    try {
      return await step();
    } finally {
      this.#pauseWork();
      this.#restIfIdle();
    }
  }

  /** Waits for people between steps. */
  async wait<Answer>(answer: () => Promise<Answer>): Promise<Answer> {
    this.#waiting++;
    this.#restIfIdle();
    try {
      return await answer();
    } finally {
      this.#waiting--;
      await this.#goOn();
    }
  }

  /** Waits for people in the middle of a step. */
  async ask<Answer>(answer: () => Promise<Answer>): Promise<Answer> {
    this.#pauseWork();
    try {
      return await this.wait(answer);
    } finally {
      this.#working++;
    }
  }

  #pauseWork(): void {
    this.#working--;
    this.#queue.shift()?.();
  }

  #restIfIdle(): void {
    clearTimeout(this.#restTimer);
    if (this.#isResting || !this.#isIdle) return;
    this.#restTimer = setTimeout(() => {
      if (!this.#isIdle) return;
      this.#isResting = true;
      this.clock.stop();
      this.#place?.leave();
    }, REST_AFTER_MS).unref();
  }

  get #isIdle(): boolean {
    return this.#waiting > 0 && this.#working <= 0;
  }

  async #goOn(): Promise<void> {
    clearTimeout(this.#restTimer);
    if (!this.#isResting) return;
    this.#return ??= (this.#place?.take() ?? Promise.resolve()).then(() => {
      this.#return = undefined;
      this.#isResting = false;
      this.clock.start();
    });
    await this.#return;
  }
}

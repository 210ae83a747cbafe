import type { JsonRecord } from '#shared/workflow/json-value';
import type { ExecutionBag, Redact } from '#shared/workflow/step-context';

import { createLogger } from '../../core/logger';
import { withTransaction } from '../../database/client';
import { taskCheckpointRepo } from '../../database/repos/task-checkpoint-repo';
import {
  type ExecutionCheckpoint,
  joinState,
  parseExecutionState,
  sealState,
  serializeBag,
} from './execution-checkpoint';

const log = createLogger('engine');

/** Results longer than this are stored by themselves, and written again only when they change. */
const LARGE_RESULT_LENGTH = 20_000;

/** Under which their places begin. */
const LARGE = 'result ';

/** Keeps a run's data, so that a later run can go on after the last step that is done. */
export class RunCheckpoint {
  readonly #taskId: string;
  readonly #attempts: { readonly resumeAttempt: number; readonly firstAttempt: number };
  readonly #bag: ExecutionBag;
  readonly #redact: Redact;
  /** The large results as they are stored. */
  readonly #large = new Map<string, unknown>();
  #open = true;
  #saved = false;

  /** A run that goes on from others, the first of which was `resumed`, keeps what they left of loops. */
  constructor(
    taskId: string,
    attempt: number,
    bag: ExecutionBag,
    { resumed, redact }: { readonly resumed?: number | undefined; readonly redact: Redact },
  ) {
    this.#taskId = taskId;
    this.#attempts = { resumeAttempt: attempt, firstAttempt: resumed ?? attempt };
    this.#bag = bag;
    this.#redact = redact;
    if (resumed) forgetBag(taskId);
    else taskCheckpointRepo.removeAll(taskId);
  }

  /** Called after every step. A failure never fails the run. */
  save(): void {
    this.#write(() => this.#saveBag());
  }

  /** Keeps how far a round of a loop has come. `known` is the data that it began with. */
  saveRound(place: string, bag: ExecutionBag, known: ExecutionBag): void {
    this.#write(() => {
      this.#keep(serializeBag(bag, { known }), place);
      if (!this.#saved) this.#saveBag();
    });
  }

  readRound(place: string, known: JsonRecord): ExecutionCheckpoint | null {
    return parseExecutionState(taskCheckpointRepo.get(this.#taskId, place), known);
  }

  get isClosed(): boolean {
    return !this.#open;
  }

  /** Nothing more is kept on the way. */
  close(): void {
    this.#open = false;
  }

  /** The data as the task keeps it when the run ends before its time. */
  text(): string {
    return sealState(serializeBag(this.#bag, this.#attempts), this.#redact);
  }

  /** For a run that nobody will go on with. */
  discard(): void {
    taskCheckpointRepo.removeAll(this.#taskId);
  }

  #saveBag(): void {
    const taskId = this.#taskId;
    const { results } = this.#bag;
    for (const [key, value] of this.#large) {
      if (results[key] === value) continue;
      this.#large.delete(key);
      taskCheckpointRepo.remove(taskId, LARGE + key);
    }
    const state = serializeBag(this.#bag, {
      ...this.#attempts,
      apart: {
        has: (key) => this.#large.has(key),
        take: (key, value, entry) => {
          if (entry.length < LARGE_RESULT_LENGTH) return false;
          this.#keep(entry, LARGE + key);
          this.#large.set(key, value);
          return true;
        },
      },
    });
    this.#keep(state);
    this.#saved = true;
  }

  #keep(state: string, place?: string): void {
    taskCheckpointRepo.save(this.#taskId, sealState(state, this.#redact), place);
  }

  /** All of it, or nothing. */
  #write(write: () => void): void {
    if (!this.#open) return;
    try {
      withTransaction(write);
    } catch (error) {
      // What was written of the large results is gone with the rest.
      this.#large.clear();
      log.warn('Failed to persist execution state checkpoint', { taskId: this.#taskId, error });
    }
  }
}

function forgetBag(taskId: string): void {
  taskCheckpointRepo.remove(taskId);
  taskCheckpointRepo.removeUnder(taskId, LARGE);
}

/** What a run kept until its process ended, or undefined when it had not done anything. */
export function interruptedState(taskId: string): string | undefined {
  const state = taskCheckpointRepo.get(taskId);
  return state === null ? undefined : joinState(state, taskCheckpointRepo.listUnder(taskId, LARGE));
}

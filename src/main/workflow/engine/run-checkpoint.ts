import type { JsonRecord } from '#shared/workflow/json-value';
import type { ExecutionBag } from '#shared/workflow/step-context';

import { createLogger } from '../../core/logger';
import { withTransaction } from '../../database/client';
import { taskCheckpointRepo } from '../../database/repos/task-checkpoint-repo';
import {
  type ExecutionCheckpoint,
  parseExecutionState,
  serializeBag,
} from './execution-checkpoint';

const log = createLogger('engine');

/** Keeps a run's data, so that a later run can go on after the last step that is done. */
export class RunCheckpoint {
  readonly #taskId: string;
  readonly #attempt: number;
  readonly #bag: ExecutionBag;
  #open = true;
  #saved = false;

  /** A run that goes on from another one keeps what that left of its loops. */
  constructor(taskId: string, attempt: number, bag: ExecutionBag, resumes: boolean) {
    this.#taskId = taskId;
    this.#attempt = attempt;
    this.#bag = bag;
    if (resumes) taskCheckpointRepo.remove(taskId);
    else taskCheckpointRepo.removeAll(taskId);
  }

  /** Called after every step. A failure never fails the run. */
  save(): void {
    this.#write(() => this.#saveBag());
  }

  /** Keeps how far a round of a loop has come. `known` are the results that it began with. */
  saveRound(place: string, bag: ExecutionBag, known: JsonRecord): void {
    this.#write(() =>
      withTransaction(() => {
        taskCheckpointRepo.save(this.#taskId, serializeBag(bag, { known }), place);
        if (!this.#saved) this.#saveBag();
      }),
    );
  }

  readRound(place: string, known: JsonRecord): ExecutionCheckpoint | null {
    return parseExecutionState(taskCheckpointRepo.get(this.#taskId, place), known);
  }

  /** Nothing more is kept on the way. */
  close(): void {
    this.#open = false;
  }

  /** The data as the task keeps it when the run ends before its time. */
  text(): string {
    return serializeBag(this.#bag, { resumeAttempt: this.#attempt });
  }

  /** For a run that nobody will go on with. */
  discard(): void {
    taskCheckpointRepo.removeAll(this.#taskId);
  }

  #saveBag(): void {
    taskCheckpointRepo.save(this.#taskId, this.text());
    this.#saved = true;
  }

  #write(write: () => void): void {
    if (!this.#open) return;
    try {
      write();
    } catch (error) {
      log.warn('Failed to persist execution state checkpoint', { taskId: this.#taskId, error });
    }
  }
}

/** What a run kept until its process ended, or undefined when it had not done anything. */
export function interruptedState(taskId: string): string | undefined {
  return taskCheckpointRepo.get(taskId) ?? undefined;
}

import type { JsonRecord } from '#shared/workflow/json-value';
import type { ExecutionBag } from '#shared/workflow/step-context';

import { createLogger } from '../../core/logger';
import { withTransaction } from '../../database/client';
import { loopRoundRepo } from '../../database/repos/loop-round-repo';
import { taskRepo } from '../../database/repos/task-repo';
import {
  type ExecutionCheckpoint,
  parseExecutionState,
  serializeBag,
} from './execution-checkpoint';

const log = createLogger('engine');

/** Keeps a run's data in its task, so that a later run can go on after the last step that is done. */
export class RunCheckpoint {
  readonly #taskId: string;
  readonly #attempt: number;
  readonly #bag: ExecutionBag;
  #open = true;
  #saved = false;

  /** A run that starts afresh forgets what earlier runs kept of their loops. */
  constructor(taskId: string, attempt: number, bag: ExecutionBag, resumes: boolean) {
    this.#taskId = taskId;
    this.#attempt = attempt;
    this.#bag = bag;
    if (!resumes) loopRoundRepo.removeAll(taskId);
  }

  /** Called after every step. A failure never fails the run. */
  save(): void {
    this.#write(() => this.#saveBag());
  }

  /** Keeps how far a round of a loop has come. `known` are the results that it began with. */
  saveRound(key: string, bag: ExecutionBag, known: JsonRecord): void {
    this.#write(() =>
      withTransaction(() => {
        loopRoundRepo.save(this.#taskId, key, serializeBag(bag, { known }));
        if (!this.#saved) this.#saveBag();
      }),
    );
  }

  readRound(key: string, known: JsonRecord): ExecutionCheckpoint | null {
    return parseExecutionState(loopRoundRepo.get(this.#taskId, key), known);
  }

  /** From now on the end of the run alone decides what is kept. */
  close(): void {
    this.#open = false;
  }

  text(): string {
    return serializeBag(this.#bag, { resumeAttempt: this.#attempt });
  }

  #saveBag(): void {
    taskRepo.update(this.#taskId, { executionState: this.text() });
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

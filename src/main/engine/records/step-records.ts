import { IPC_EVENTS } from '#shared/channels';
import type { StepStatus } from '#shared/task-status';
import type { WorkflowStep } from '#shared/workflow/definition';
import type { StepContext } from '#shared/workflow/step-context';
import { allSteps } from '#shared/workflow/step-tree';

import { eventBus } from '../../core/event-bus';
import { now, withTransaction } from '../../database/client';
import { type TaskStepPatch, taskStepRepo } from '../../database/repos/task-step-repo';

/** What a run keeps in mind of a step's record. Everything else stands in the store only. */
export interface LiveStep {
  readonly id: string;
  status: StepStatus;
  /** An earlier attempt failed after it had sent what must not be sent twice. */
  readonly wasSent?: boolean | undefined;
  /** An earlier attempt ended in the middle of the step, or before anybody heard of its end. */
  readonly brokeOff?: boolean | undefined;
}

/** The records of the steps that run together, by the steps' ids. */
export class StepRecords {
  readonly #records = new Map<string, LiveStep>();
  readonly #hasBegun: (stepId: string) => boolean;

  /** `hasBegun` says whether an earlier attempt has done a step, or some of those that it runs. */
  constructor(hasBegun: (stepId: string) => boolean = () => false) {
    this.#hasBegun = hasBegun;
  }

  get size(): number {
    return this.#records.size;
  }

  /** Whether some of the steps were done by an earlier attempt. Ask before the steps run. */
  get hasRestored(): boolean {
    return this.#records.values().some(({ status }) => status === 'SUCCEEDED');
  }

  /** Whether an earlier attempt of some of the steps failed after it had sent something. */
  get hasSent(): boolean {
    return this.#records.values().some(({ wasSent }) => wasSent);
  }

  /** Whether an earlier attempt has done any of the steps, at any depth. */
  hasBegun(steps: readonly WorkflowStep[]): boolean {
    return allSteps(steps).some(
      ({ id }) => this.#records.get(id)?.status === 'SUCCEEDED' || this.#hasBegun(id),
    );
  }

  add({ id }: WorkflowStep, record: LiveStep): void {
    this.#records.set(id, record);
  }

  of({ id, name }: WorkflowStep): LiveStep {
    const record = this.#records.get(id);
    if (!record) throw new Error(`The step "${name}" has no record in this run.`);
    return record;
  }
}

/** Writes a change of a step and shows it to the screens. */
export function updateStep(record: LiveStep, patch: TaskStepPatch): void {
  taskStepRepo.update(record.id, patch);
  if (patch.status) record.status = patch.status;
  publishStep(record.id);
}

/**
 * Writes the end of a step together with the checkpoint that holds its results. With only one of
 * them, a later run would repeat the step or miss what it gave. Then shows it with its whole log.
 */
export function endStep(
  { persistExecutionState, log }: Pick<StepContext, 'persistExecutionState' | 'log'>,
  record: LiveStep,
  patch: TaskStepPatch & { readonly status: StepStatus },
): void {
  withTransaction(() => {
    taskStepRepo.update(record.id, { ...patch, completedAt: now() });
    persistExecutionState?.();
  });
  record.status = patch.status;
  log.setActiveStep(null);
}

/** Sends the record as it is stored, with its log. One that was deleted meanwhile is no news. */
export function publishStep(id: string): void {
  const stored = taskStepRepo.getById(id);
  if (stored) eventBus.publish(IPC_EVENTS.stepUpdated, stored);
}

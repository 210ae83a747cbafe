import type { WorkflowStep } from '#shared/workflow/definition';
import { DONE_EARLIER } from '#shared/workflow/step-log-marks';

import { Id } from '../../core/ids';
import { withTransaction } from '../../database/client';
import {
  type PlannedStep,
  type StepOutline,
  taskStepRepo,
} from '../../database/repos/task-step-repo';
import { isControlStep } from '../executor/run-state';
import { publishStep, StepRecords } from '../records/step-records';
import type { ResumePlan } from './resume-plan';

interface Creation {
  /** What stands before the steps' names: the call or the round that they belong to. */
  readonly prefix?: string;
  /** Whether steps that an earlier attempt has done count as done. */
  readonly restores?: boolean;
}

/** Makes the records of one attempt of a task, in the order in which its steps come up. */
export class RunRecords {
  readonly #taskId: string;
  readonly #attempt: number;
  readonly #earlier: EarlierSteps | null;
  #order = 0;

  /** `earlier` is the attempt that this one goes on from. */
  constructor(taskId: string, attempt: number, earlier: ResumePlan['earlier']) {
    this.#taskId = taskId;
    this.#attempt = attempt;
    this.#earlier = earlier && new EarlierSteps(earlier.steps, earlier.brokeOff);
  }

  create(steps: readonly WorkflowStep[], { prefix = '', restores = false }: Creation = {}) {
    const records = new StepRecords((id) => this.#earlier?.hasBegun(id) ?? false);
    const planned: PlannedStep[] = [];
    const restored: { readonly id: string; readonly earlierId: string }[] = [];

    /** With `anyOutcome`, steps that were skipped or failed keep that outcome too. */
    const add = (list: readonly WorkflowStep[], anyOutcome: boolean) => {
      for (const step of list.toSorted((one, other) => one.order - other.order)) {
        const stepName = prefix + step.name;
        const id = Id.taskStep();
        planned.push({
          id,
          stepName,
          stepType: step.type,
          order: ++this.#order,
          workflowStepId: step.id,
        });
        const earlier = restores ? this.#earlier?.take(step, stepName, anyOutcome) : undefined;
        if (earlier) restored.push({ id, earlierId: earlier.id });
        const wasSent = restores && this.#earlier?.wasSent(step.id);
        const brokeOff = restores && this.#earlier?.brokeOff(step);
        records.add(step, { id, status: earlier?.status ?? 'PENDING', wasSent, brokeOff });
        // A control step that is done brings its lanes back as they ended.
        const isDecided = isControlStep(step) && earlier?.status === 'SUCCEEDED';
        for (const lane of step.branches ?? []) add(lane.steps, anyOutcome || isDecided);
      }
    };
    add(steps, false);

    withTransaction(() => {
      taskStepRepo.createAll(this.#taskId, this.#attempt, planned);
      for (const { id, earlierId } of restored)
        taskStepRepo.copyOutcome(id, earlierId, `${DONE_EARLIER}\n`);
    });
    for (const { id } of restored) publishStep(id);
    return records;
  }
}

/** The ended steps of an earlier attempt. Each serves once. */
class EarlierSteps {
  readonly #byStepId = new Map<string, StepOutline[]>();
  /** In earlier versions, control steps and skipped steps did not note the id of their step. */
  readonly #byName = new Map<string, StepOutline[]>();
  readonly #steps: readonly StepOutline[];
  readonly #brokeOff: boolean;
  /** The ids of the steps in whose middle the run ended. */
  readonly #open = new Set<string | null>();
  #begun: ReadonlySet<string> | undefined;

  constructor(steps: readonly StepOutline[], brokeOff: boolean) {
    this.#steps = steps;
    this.#brokeOff = brokeOff;
    for (const step of steps) {
      if (['CANCELLED', 'RUNNING'].includes(step.status)) this.#open.add(step.workflowStepId);
      if (!['SUCCEEDED', 'SKIPPED', 'FAILED'].includes(step.status)) continue;
      const stepId = step.workflowStepId?.trim();
      if (stepId) push(this.#byStepId, stepId, step);
      else push(this.#byName, nameKey(step.stepName, step.stepType), step);
    }
  }

  take({ id, type }: WorkflowStep, name: string, anyOutcome: boolean): StepOutline | undefined {
    for (const pool of [this.#byStepId.get(id), this.#byName.get(nameKey(name, type))]) {
      const place = pool?.findIndex(({ status }) => anyOutcome || status === 'SUCCEEDED') ?? -1;
      if (place >= 0) return pool?.splice(place, 1)[0];
    }
    return undefined;
  }

  wasSent(stepId: string): boolean {
    const steps = this.#byStepId.get(stepId) ?? [];
    return steps.some(({ status, runsOnce }) => status === 'FAILED' && runsOnce);
  }

  /** Whether nobody heard how the step ended. Of a run that has ended, only control steps tell. */
  brokeOff(step: WorkflowStep): boolean {
    return this.#brokeOff || (isControlStep(step) && this.#open.has(step.id));
  }

  hasBegun(stepId: string): boolean {
    this.#begun ??= begunIds(this.#steps);
    return this.#begun.has(stepId);
  }
}

/** The ids of the steps that are done, and of the loops and calls that have done some of theirs. */
function begunIds(steps: readonly StepOutline[]): Set<string> {
  const begun = new Set<string>();
  for (const { status, workflowStepId } of steps) {
    if (status !== 'SUCCEEDED' || !workflowStepId) continue;
    // "letter::call::iter0" is in the first round of a loop that the step "call" has called.
    const parts = workflowStepId.split('::');
    for (let end = parts.length; end > 0; end--) {
      for (let from = 0; from < end; from++) begun.add(parts.slice(from, end).join('::'));
      if (!/^iter\d+$/.test(parts[end - 1] ?? '')) break;
    }
  }
  return begun;
}

const nameKey = (name: string, type: string) => `${name}::${type}`;

function push(pool: Map<string, StepOutline[]>, key: string, step: StepOutline): void {
  const steps = pool.get(key);
  if (steps) steps.push(step);
  else pool.set(key, [step]);
}

import type { StepType } from '#shared/step-types';
import type { WorkflowStep } from '#shared/workflow/definition';
import type { JsonRecord } from '#shared/workflow/json-value';
import type { StepContext } from '#shared/workflow/step-context';

import type { StepSettings } from './step-settings';

/** What the steps of a type do. */
export interface StepHandler {
  readonly type: StepType;
  /** Publishes its outputs in the bag's results; fails by throwing. */
  execute(step: WorkflowStep, context: StepContext): Promise<void>;
  /** What the step was told to do, for its record. Without, the record shows its inputs. */
  summary?(settings: StepSettings): string | JsonRecord;
  /** How long an attempt takes at least, for a step that waits because it is told to. */
  neededSeconds?(step: WorkflowStep, context: StepContext): number;
}

/** What a step that waits on purpose has beyond its wait. */
export const WAIT_MARGIN_SECONDS = 5;

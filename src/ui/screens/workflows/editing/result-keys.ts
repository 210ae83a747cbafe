import { renderTemplateOutputKeys } from '#shared/steps/document/template-render-config';
import { STEPS } from '#shared/steps/steps';
import { STEP_TYPES, type StepType } from '#shared/step-types';
import type { WorkflowDefinition, WorkflowStep } from '#shared/workflow/definition';
import { isRecord, type JsonRecord } from '#shared/workflow/json-value';
import { cleanResultKey } from '#shared/workflow/result-key';
import { ACCUMULATOR_RESULT_KEYS, stepResultKeys } from '#shared/workflow/step-result-keys';
import { allSteps } from '#shared/workflow/step-tree';

import { freeName } from './free-name';
import { blankStep, completeInputs } from './step-inputs';

/** Under which names steps publish their results, and how no two of them get in each other's way. */

/** Where the steps of a type keep the name of their result. */
export interface ResultKeyPlace {
  readonly in: 'inputs' | 'outputs';
  readonly key: string;
  /** The name while none is given. */
  readonly fallback: string;
}

const PLACES = [
  { in: 'outputs', key: 'resultKey' },
  { in: 'inputs', key: 'outputKey' },
  { in: 'inputs', key: 'responseKey' },
  { in: 'inputs', key: 'errorKey' },
  { in: 'inputs', key: 'key' },
] as const;

/** Found by asking what a step publishes, so that the editor cannot name a result in vain. */
function placeFor(type: StepType): ResultKeyPlace | undefined {
  const [fallback] = stepResultKeys(blankStep(type));
  const place = PLACES.find((candidate) => {
    const probe = blankStep(type);
    probe[candidate.in][candidate.key] = 'probe';
    return STEPS[type].resultKeys?.(probe)[0] === 'probe';
  });
  return place && fallback ? { ...place, fallback } : undefined;
}

const placeOfType = new Map(STEP_TYPES.map((type) => [type, placeFor(type)]));

/** Undefined for a type that publishes nothing, or whose results are named in a list. */
export function resultKeyPlace(type: StepType): ResultKeyPlace | undefined {
  return placeOfType.get(type);
}

/** A free name for a result, made from `base`. `taken` holds further names in lower case. */
export function nextResultKey(
  workflow: WorkflowDefinition,
  base: string,
  taken: ReadonlySet<string> = new Set(),
  exceptStepId?: string,
): string {
  return freeKey(base, taken, publishedKeys(workflow, exceptStepId));
}

/** In lower case. */
function publishedKeys(workflow: WorkflowDefinition, exceptStepId?: string): ReadonlySet<string> {
  const others = allSteps(workflow.steps).filter((step) => step.id !== exceptStepId);
  return new Set(others.flatMap(stepResultKeys).map((name) => name.toLowerCase()));
}

function freeKey(base: string, ...taken: readonly ReadonlySet<string>[]): string {
  const key = cleanResultKey(base);
  if (ACCUMULATOR_RESULT_KEYS.has(key)) return key;
  return freeName(key, (name) => taken.some((names) => names.has(name.toLowerCase())));
}

/** One result of a step that the user can name. */
interface NamedResult {
  readonly holder: JsonRecord;
  readonly field: string;
  readonly published: string;
}

function namedResults(step: WorkflowStep): NamedResult[] {
  const { templates } = step.inputs;
  if (step.type === 'TEMPLATE_RENDER' && Array.isArray(templates)) {
    const keys = renderTemplateOutputKeys(step.inputs);
    return templates.flatMap((tab: unknown, index) =>
      isRecord(tab) ? [{ holder: tab, field: 'outputKey', published: keys[index] ?? '' }] : [],
    );
  }
  const place = resultKeyPlace(step.type);
  const [published = ''] = stepResultKeys(step);
  return place ? [{ holder: step[place.in], field: place.key, published }] : [];
}

/** Names the results of a step that is new to the workflow after nothing that exists. */
export function nameResults(workflow: WorkflowDefinition, step: WorkflowStep): void {
  const taken = new Set<string>();
  for (const { holder, field, published } of namedResults(step)) {
    const key = nextResultKey(workflow, published, taken, step.id);
    taken.add(key.toLowerCase());
    holder[field] = key;
  }
}

/**
 * Gives every step the inputs that it cannot do without, and a new name to each result whose name an
 * earlier step has. What a workflow may have twice stays, since later steps read it by that name:
 * lanes may publish the same results as each other, and a loop the same as the steps around it.
 */
export function ensureUniqueOutputContracts(workflow: WorkflowDefinition): void {
  let existing: ReadonlySet<string> | undefined;
  const claim = (steps: readonly WorkflowStep[], taken: Set<string>): ReadonlySet<string> => {
    for (const step of steps) {
      completeInputs(step);
      for (const { holder, field, published } of namedResults(step)) {
        let key = cleanResultKey(published);
        if (taken.has(key.toLowerCase())) {
          existing ??= publishedKeys(workflow);
          key = freeKey(key, taken, existing);
        }
        if (key && holder[field] !== key) holder[field] = key;
        taken.add(key.toLowerCase());
      }
      for (const key of stepResultKeys(step)) taken.add(key.toLowerCase());
      const lanes = (step.branches ?? []).map((lane) => claim(lane.steps, new Set(taken)));
      // Only what every lane gives is there afterwards.
      for (const key of lanes[0] ?? []) if (lanes.every((lane) => lane.has(key))) taken.add(key);
      claim(step.loopBody ?? [], new Set());
    }
    return taken;
  };
  claim(workflow.steps, new Set());
}

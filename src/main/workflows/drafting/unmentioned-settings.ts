import { isDeepStrictEqual } from 'node:util';

import type { WorkflowDefinition, WorkflowStep } from '#shared/workflow/definition';
import { nameKey } from '#shared/workflow/drafting/repair-workflow';
import type { WorkflowDraft } from '#shared/workflow/drafting/workflow-draft';
import { isRecord, type JsonRecord } from '#shared/workflow/json-value';
import { allSteps } from '#shared/workflow/step-tree';

/** `outputs` has the key under which later steps read the result. */
const PRESERVED_WHEN_UNMENTIONED = [
  'description',
  'enabled',
  'timeoutSeconds',
  'continueOnFailure',
  'retryCount',
  'metadata',
  'outputs',
] as const satisfies readonly (keyof WorkflowStep)[];

/** Models that are held to the rough shape of a workflow cannot write these at all. */
const OFTEN_UNWRITABLE = ['loopBody'] as const satisfies readonly (keyof WorkflowStep)[];

/**
 * Puts back, in the candidate itself, the settings of steps that a model left out when it wrote the
 * workflow anew. A step is known by its id, or else by its name. `rawSteps` is what the model wrote.
 * Answers what was put back.
 */
export function preserveUnmentionedSettings(
  candidate: WorkflowDraft,
  previous: WorkflowDefinition,
  rawSteps: unknown,
): readonly string[] {
  const preserved: string[] = [];
  const before = new Map<string, WorkflowStep>();
  for (const step of allSteps(previous.steps)) {
    before.set(`id:${step.id}`, step).set(`name:${nameKey(step)}`, step);
  }
  const mentioned = indexRawSteps(rawSteps);
  const written = [...mentioned.values()];
  const fields = [
    ...PRESERVED_WHEN_UNMENTIONED,
    ...OFTEN_UNWRITABLE.filter((field) => !written.some((raw) => Object.hasOwn(raw, field))),
  ];

  for (const step of allSteps(candidate.steps)) {
    const keys = [`id:${step.id}`, `name:${nameKey(step)}`];
    const old = keys.map((key) => before.get(key)).find(Boolean);
    const raw = keys.map((key) => mentioned.get(key)).find(Boolean) ?? {};
    const kept = fields.filter(
      (field) =>
        old?.[field] !== undefined &&
        !Object.hasOwn(raw, field) &&
        // Only a loop has steps to repeat.
        (field !== 'loopBody' || old.type === step.type) &&
        !isDeepStrictEqual(old[field], step[field]),
    );
    Object.assign(step, Object.fromEntries(kept.map((field) => [field, old?.[field]])));
    preserved.push(...kept.map((field) => `${step.name}.${field}`));
  }
  return preserved;
}

/** The last step with an id counts, and the first with a name. */
function indexRawSteps(steps: unknown): ReadonlyMap<string, JsonRecord> {
  const index = new Map<string, JsonRecord>();
  const collect = (list: unknown): void => {
    for (const step of Array.isArray(list) ? list.filter(isRecord) : []) {
      const { id, name, branches, loopBody } = step;
      if (typeof id === 'string' && id) index.set(`id:${id}`, step);
      const key = typeof name === 'string' ? nameKey({ name }) : '';
      if (key && !index.has(`name:${key}`)) index.set(`name:${key}`, step);
      const lanes = Array.isArray(branches) ? branches.filter(isRecord) : [];
      lanes.forEach((lane) => collect(lane.steps));
      collect(loopBody);
    }
  };
  collect(steps);
  return index;
}

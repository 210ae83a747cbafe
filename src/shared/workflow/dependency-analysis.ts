/*
 * Walks the top-level steps by their order and remembers which step last produced each result key.
 * The references of a step are looked up in that memory before its own results are added, so the
 * order of these two parts decides what counts as earlier. References in a step's own inputs can
 * be reported as broken, while those in conditions and nested steps only add links. The formatter
 * runs the same analysis and lists the readers below each producer, followed by the broken
 * references.
 */
import type { StepType } from '#shared/step-types';
import type { WorkflowDefinition, WorkflowStep } from '#shared/workflow/definition';
import {
  answeringKeys,
  LOOP_KEY_PREFIX,
  publishedResults,
} from '#shared/workflow/published-results';
import { collectStepInputResultRefs, templateReferences } from '#shared/workflow/result-references';

/** Which steps read the results of which others, so that a change to one reaches all its readers. */

export interface StepDependencies {
  readonly stepId: string;
  readonly stepName: string;
  readonly stepType: StepType;
  readonly order: number;
  /** Ids of the earlier steps whose results this one reads. */
  readonly producers: readonly string[];
  /**
   * Paths without the `results.` prefix, such as `analysis.summary`. They can be longer than the
   * key that answers them.
   */
  readonly consumedKeys: readonly string[];
  readonly producedKeys: readonly string[];
}

/** A reference to a result that no earlier step produces. */
export interface BrokenReference {
  readonly consumerStepId: string;
  readonly consumerStepName: string;
  readonly inputKey: string;
  readonly referencedKey: string;
  /**
   * The keys that earlier steps had produced when this reference was looked up, so a reader can
   * pick a replacement.
   */
  readonly availablePredecessorKeys: readonly string[];
}

export interface DependencyAnalysis {
  readonly steps: readonly StepDependencies[];
  readonly brokenReferences: readonly BrokenReference[];
}

type Steps = Pick<WorkflowDefinition, 'steps'>;

/** Looks at the top-level steps. A control step stands for what all its lanes produce. */
export function analyzeWorkflowDependencies(workflow: Steps): DependencyAnalysis {
  const published = publishedResults(workflow.steps);
  // A later producer overwrites an earlier one. If steps 1 and 3 both set `total`, step 2 is
  // linked to step 1 and step 4 to step 3.
  const producerByKey = new Map<string, string>();
  const brokenReferences: BrokenReference[] = [];

  // `toSorted` leaves the workflow's own array as it was. The callback fills `producerByKey` as it
  // goes, so it must run in this order.
  const steps = workflow.steps
    .toSorted((a, b) => a.order - b.order)
    .map((step): StepDependencies => {
      const producers = new Set<string>();
      const consumedKeys = new Set<string>();
      for (const [inputKey, value] of Object.entries(step.inputs)) {
        // The set makes a repeated reference count once for each input. The same broken reference
        // in two inputs is still reported twice, under each `inputKey`.
        for (const reference of new Set(templateReferences(value))) {
          consumedKeys.add(reference);
          const [whole, ...results] = answeringKeys(reference).map((key) => producerByKey.get(key));
          // The first answering key comes last here: its producer counts only when none of the
          // other keys has one.
          const producer = results.find(Boolean) ?? whole;
          if (producer) {
            producers.add(producer);
          } else if (!reference.startsWith(LOOP_KEY_PREFIX)) {
            brokenReferences.push({
              consumerStepId: step.id,
              consumerStepName: step.name,
              inputKey,
              referencedKey: reference,
              availablePredecessorKeys: [...producerByKey.keys()],
            });
          }
        }
      }
      for (const reference of innerReferences(step)) {
        const producer = answeringKeys(reference)
          .map((key) => producerByKey.get(key))
          .find(Boolean);
        // Nothing is reported here, because the result may come from a step in the same lane or
        // loop body, which `producerByKey` does not know.
        if (!producer) continue;
        consumedKeys.add(reference);
        producers.add(producer);
      }
      const { own, common } = published(step);
      const producedKeys = [...own, ...common];
      // This must follow the lookups above. A step that reads `total` and sets it again is thus
      // linked to the earlier producer, not to itself.
      for (const key of producedKeys) producerByKey.set(key, step.id);
      return {
        stepId: step.id,
        stepName: step.name,
        stepType: step.type,
        order: step.order,
        producers: [...producers],
        consumedKeys: [...consumedKeys],
        producedKeys,
      };
    });
  return { steps, brokenReferences };
}

/** What the conditions of a step and the steps inside it read. */
function innerReferences({ branches = [], loopBody = [] }: WorkflowStep): string[] {
  const rules = branches.flatMap(({ condition }) => condition?.rules ?? []);
  const inner = [...branches.flatMap(({ steps }) => steps), ...loopBody];
  // The step's own inputs are left out, since the caller has read them already; those of nested
  // steps are included at any depth. A rule's `variable` is a bare path, so
  // `results.analysis.score` gives `analysis.score` and `input.city` gives nothing. Its `value` is
  // searched for templates instead.
  return [
    ...rules.flatMap(({ variable, value }) => [
      ...(variable.startsWith('results.') ? [variable.slice('results.'.length)] : []),
      ...templateReferences(value),
    ]),
    ...inner.flatMap((step) => [
      ...collectStepInputResultRefs(step).map(({ reference }) => reference),
      ...innerReferences(step),
    ]),
  ];
}

/** The analysis as a text for a model that is about to change the workflow. */
export function formatDependencyContext(workflow: Steps): string {
  const { steps, brokenReferences } = analyzeWorkflowDependencies(workflow);
  if (steps.length === 0) return '';

  const entries = steps.flatMap((step) => {
    // Readers are picked by the producer they were linked to, not by key alone. When two steps set
    // the same key, a reader is listed only below those it was linked to.
    const readers = steps
      .filter((reader) => reader.producers.includes(step.stepId))
      .map((reader) => `"${reader.stepName}" reads ${keysRead(reader, step).join(', ')}`);
    return [
      `- Step ${step.order} "${step.stepName}" (${step.stepType}) produces: ${step.producedKeys.join(', ') || '(nothing)'}`,
      `    read by: ${readers.join('; ') || 'nothing downstream reads this step'}`,
    ];
  });
  const broken = brokenReferences.map(
    ({ consumerStepName, inputKey, referencedKey }) =>
      `- Step "${consumerStepName}" input "${inputKey}" references {{ results.${referencedKey} }}, which nothing before it produces.`,
  );
  return [
    '# Current output map — what each step produces and which later steps read it',
    'Changing or removing a step means every reader listed against it must be updated in the same edit.',
    '',
    ...entries,
    ...(broken.length > 0
      ? ['', 'ALREADY BROKEN in the current workflow — fix these too:', ...broken]
      : []),
  ].join('\n');
}

function keysRead(reader: StepDependencies, producer: StepDependencies): string[] {
  // A plain comparison of keys would miss paths: `analysis.summary` has to match a step that
  // produces `analysis`.
  return reader.consumedKeys
    .filter((reference) =>
      answeringKeys(reference).some((key) => producer.producedKeys.includes(key)),
    )
    .map((reference) => `results.${reference}`);
}

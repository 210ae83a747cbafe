import type { StepType } from '#shared/step-types';
import { directResultInputKeys } from '#shared/steps/step-tables';
import { STEPS } from '#shared/steps/steps';
import { NON_RESULTS_TEMPLATE_ROOTS, type WorkflowStep } from '#shared/workflow/definition';
import { isRecord } from '#shared/workflow/json-value';
import { stringInput } from '#shared/workflow/step-inputs';

/** Where the inputs of a step read results of other steps. */

/** `{{ results.key }}`, also behind one helper name. */
export const TEMPLATE_RESULTS_RE = /\{\{\s*(?:\w+\s+)?results\.([A-Za-z_][\w.-]*)/g;
/** `{{#each results.key}}` and the other sections. */
export const SECTION_RESULTS_RE =
  /\{\{\s*#(?:if|each|unless)\s+results\.([A-Za-z_][\w.-]*)\s*\}\}/g;

const PATH_RE = /^[A-Za-z_][\w.-]*$/;

/** A path that an input reads, without the leading "results.". */
export interface ResultReference {
  readonly input: string;
  readonly reference: string;
}

/** The paths that the templates in a value read, in texts at any depth. */
export function templateReferences(value: unknown): string[] {
  if (typeof value === 'string') {
    // Most texts read none.
    if (!value.includes('results.')) return [];
    return [TEMPLATE_RESULTS_RE, SECTION_RESULTS_RE].flatMap((pattern) =>
      Array.from(value.matchAll(pattern), ([, path = '']) => path),
    );
  }
  if (Array.isArray(value)) return value.flatMap(templateReferences);
  return isRecord(value) ? Object.values(value).flatMap(templateReferences) : [];
}

/** Everything that a step's inputs read from the results, each pair once. */
export function collectStepInputResultRefs(step: WorkflowStep): ResultReference[] {
  const references = Object.entries(step.inputs).flatMap(([input, value]) => {
    const paths = [...templateReferences(value), ...bareReferences(step.type, input, value)];
    return [...new Set(paths)].map((reference) => ({ input, reference }));
  });
  if (readsExtractedData(step)) references.push({ input: 'source', reference: 'extractedData' });
  return references;
}

function bareReferences(type: StepType, input: string, value: unknown): string[] {
  if (typeof value !== 'string') return [];
  const { resultList, barePaths } = STEPS[type];
  if (input === resultList) {
    return value
      .split(/[\n,]/)
      .map((source) => source.trim().replace(/^results\./, ''))
      .filter((source) => PATH_RE.test(source));
  }
  if (!directResultInputKeys[type]?.includes(input)) return [];
  const path = value.trim();
  if (path.startsWith('results.')) return [path.slice(8)].filter((rest) => PATH_RE.test(rest));
  const [root = ''] = path.split('.', 1);
  return barePaths && PATH_RE.test(path) && !NON_RESULTS_TEMPLATE_ROOTS.has(root) ? [path] : [];
}

function readsExtractedData(step: WorkflowStep): boolean {
  if (!STEPS[step.type].readsExtractedData) return false;
  return !stringInput(step, step.inputs.source == null ? 'data' : 'source');
}

import type { StepType } from '#shared/step-types';
import type { WorkflowStep } from '#shared/workflow/definition';
import { type JsonRecord, plainText } from '#shared/workflow/json-value';
import type { StepContext } from '#shared/workflow/step-context';
import { stepResultKeys } from '#shared/workflow/step-result-keys';

import { getStepHandler } from '../handlers';
import { writtenArguments } from './tool-values';

/** The name under which a delegated step reads texts that are no templates. */
const DATA = 'toolArguments';

/**
 * Runs a tool that stands for a step of another type, and publishes what that gives under the tool's
 * key too. That step renders its inputs itself, each once and as fits its place: in a command, no
 * value can add another.
 */
export async function runAsStep(
  type: StepType,
  toolArguments: JsonRecord,
  step: WorkflowStep,
  context: StepContext,
  key: string,
): Promise<void> {
  const { workflow, bag } = context;
  const written = writtenArguments(step.inputs.arguments);
  const inputs = written
    ? mapValues(written, textOf)
    : mapValues(toolArguments, (value, name) =>
        textOf(value).includes('{{') ? `{{ variables.${DATA}.${name} }}` : textOf(value),
      );
  const data = mapValues(toolArguments, textOf);
  const variables = { ...workflow.variables, ...(!written && { [DATA]: data }) };
  const delegated: WorkflowStep = { ...step, type, inputs, outputs: {} };
  const handler = await getStepHandler(type);
  await handler.execute(delegated, { ...context, workflow: { ...workflow, variables } });

  const [own] = stepResultKeys(delegated);
  if (own && own !== key && Object.hasOwn(bag.results, own)) {
    bag.results[key] = structuredClone(bag.results[own]);
  }
}

const textOf = (value: unknown): string =>
  typeof value === 'object' && value ? JSON.stringify(value) : plainText(value);

const mapValues = (
  record: JsonRecord,
  change: (value: unknown, name: string) => string,
): Record<string, string> =>
  Object.fromEntries(Object.entries(record).map(([name, value]) => [name, change(value, name)]));

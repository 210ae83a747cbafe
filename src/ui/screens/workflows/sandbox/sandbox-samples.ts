/*
 * Works out what the sandbox offers at the start: an expression, the data it reads and a list of
 * presets. Given preceding steps, the samples are built around their result keys; without them
 * they come from the presets for fields. What the caller passes as initial expression or context
 * then takes the place of the sample.
 */
import { type ExpressionPreset, FIELD_EXPRESSION_PRESETS } from '#shared/expressions/presets';
import type { JsonRecord } from '#shared/workflow/json-value';

import type { SandboxDialogData } from './open-sandbox-dialog';

/** What there is to try before the user has typed anything. */
export interface SandboxSamples {
  readonly presets: readonly ExpressionPreset[];
  readonly expression: string;
  readonly context: JsonRecord;
}

/**
 * An empty initial expression gives way to the sample, whereas an empty context object is kept, as
 * only null or undefined is replaced.
 */
export function sandboxSamples(data: SandboxDialogData): SandboxSamples {
  const { precedingSteps, initialExpression, initialContext } = data;
  const samples = precedingSteps
    ? workflowSamples(keysOf(precedingSteps), data.variables)
    : fieldSamples(data.variables);
  return {
    presets: samples.presets,
    expression: initialExpression || samples.expression,
    context: initialContext ?? samples.context,
  };
}

/**
 * Keeps the order of first appearance: ['a', ''], no keys and ['a', 'b'] become ['a', 'b'].
 */
const keysOf = (steps: NonNullable<SandboxDialogData['precedingSteps']>): string[] => [
  ...new Set(steps.flatMap(({ outputKeys = [] }) => outputKeys).filter(Boolean)),
];

const params = { value: 'Sample value', region: 'riyadh_central' };

/**
 * Without keys the expression reads the input, which is there in any case, while the presets use
 * the made-up key previousOutput and bring their own data for it.
 */
function workflowSamples(keys: readonly string[], variables?: JsonRecord): SandboxSamples {
  const [first] = keys;
  return {
    presets: workflowPresets(first ?? 'previousOutput', variables),
    expression: first ? `{{ results.${first} }}` : '{{ input.params.value }}',
    context: {
      input: { params },
      results: Object.fromEntries(keys.map((key) => [key, `Sample output from ${key}`])),
      variables: variables ?? {},
    },
  };
}

/**
 * The presets share one context, in which the key holds an object and not a text, so that
 * jsonMinify has something structured to work on.
 */
function workflowPresets(key: string, variables?: JsonRecord): ExpressionPreset[] {
  const mockContext = {
    input: { params },
    results: { [key]: { status: 'ready', items: ['A', 'B', 'C'] } },
    variables: variables ?? { environment: 'production' },
  };
  return [
    {
      id: 'workflow_previous_result',
      name: 'Previous Step Output',
      expression: `{{ results.${key} }}`,
      description: 'Reads a result that is available from an earlier workflow step.',
      mockContext,
    },
    {
      id: 'workflow_form_input',
      name: 'App or Trigger Input',
      expression: '{{ uppercase input.params.region }}',
      description: 'Formats a value submitted by an App form or another workflow trigger.',
      mockContext,
    },
    {
      id: 'workflow_default_value',
      name: 'Safe Default Value',
      expression: '{{ default input.params.optionalValue "Unavailable" }}',
      description: 'Uses a readable fallback when an optional trigger value is empty.',
      mockContext,
    },
    {
      id: 'workflow_json_output',
      name: 'JSON Formatting',
      expression: `{{ jsonMinify results.${key} }}`,
      description: 'Minifies a structured result for a later HTTP, MCP, or document step.',
      mockContext,
    },
  ];
}

/**
 * The first preset supplies both the expression and the steps it reads, so the two fit together.
 * Its expression is put into tags here, while the presets are passed on unchanged.
 */
function fieldSamples(variables: JsonRecord = { env: 'production', threshold: 100 }) {
  const [preset] = FIELD_EXPRESSION_PRESETS;
  return {
    presets: FIELD_EXPRESSION_PRESETS,
    expression: `{{ ${preset.expression} }}`,
    context: {
      input: { tenantId: 'tenant-401', user: 'sample-user' },
      steps: preset.mockContext.steps,
      variables,
    },
  };
}

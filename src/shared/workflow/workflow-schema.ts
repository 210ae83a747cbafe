import { STEP_INPUT_VALIDATORS } from '#shared/steps/step-tables';
import { z } from 'zod';

import {
  workflowFieldsSchema,
  type WorkflowDefinition,
  type WorkflowStep,
} from '#shared/workflow/definition';
import { describeFieldFault } from '#shared/workflow/field-faults';
import { plainText } from '#shared/workflow/json-value';
import { resultReferences, uniqueResultKeys } from '#shared/workflow/result-rules';
import { cleanResultKey } from '#shared/workflow/result-key';
import type { StepInputIssue } from '#shared/workflow/step-inputs';
import { allSteps } from '#shared/workflow/step-tree';
import {
  controlLanes,
  dependencyCycles,
  knownDependencies,
  nestedDependencies,
  topLevelDependencies,
  topLevelNumbering,
  uniqueStepIds,
} from '#shared/workflow/structure-rules';
import { sizeFault } from '#shared/workflow/workflow-size';

/** The check that every workflow document passes, wherever it comes from, before it is kept or run. */

export interface WorkflowIssue {
  /** Field names and list positions from the document's root, joined by dots. */
  readonly path: string;
  readonly message: string;
}

export interface WorkflowValidation {
  readonly valid: boolean;
  readonly errors: readonly WorkflowIssue[];
}

/** The same with the machine in mind, on which even a valid workflow may lack something. */
export interface WorkflowCheck extends WorkflowValidation {
  /** Why the workflow cannot run here now. */
  readonly obstacle?: string;
}

/** Each rule reports every fault it finds. Issues keep this order. */
const STEP_RULES: readonly ((workflow: WorkflowDefinition) => Iterable<string>)[] = [
  topLevelDependencies,
  uniqueStepIds,
  controlLanes,
  uniqueResultKeys,
  knownDependencies,
  stepInputs,
  nestedDependencies,
  dependencyCycles,
  topLevelNumbering,
  resultReferences,
];

const checkedFields = workflowFieldsSchema.superRefine((workflow, context) => {
  const report = (path: string[], message: string) =>
    context.addIssue({ code: 'custom', path, message });

  for (const side of ['inputs', 'outputs'] as const) {
    const keys = workflow.contract[side].map((field) => field.key);
    if (new Set(keys).size < keys.length) {
      report(['contract', side], `Workflow contract has duplicate ${side} keys.`);
    }
  }
  if (workflow.executionMode === 'CONDITIONAL') {
    report(
      ['executionMode'],
      'CONDITIONAL execution mode is not yet supported. Use CONDITION/SWITCH steps inside a SEQUENTIAL workflow to achieve branching.',
    );
  }
  for (const rule of STEP_RULES) {
    for (const message of rule(workflow)) report(['steps'], message);
  }
});

export const workflowSchema = z.preprocess((document, context) => {
  const message = sizeFault(document);
  if (!message) return document;
  context.addIssue({ code: 'custom', message });
  return z.NEVER;
}, checkedFields);

/** A rule may find the same fault at every step. Nobody reads it more often than this. */
const MOST_ALIKE = 2;

/** Takes anything. Every fault is an entry of `errors`, never an exception. */
export function validateWorkflow(input: unknown): WorkflowValidation {
  const { errors = [] } = readWorkflow(input);
  return { valid: errors.length === 0, errors };
}

type ReadWorkflow =
  | { readonly workflow: WorkflowDefinition; readonly errors?: undefined }
  | { readonly workflow?: undefined; readonly errors: readonly WorkflowIssue[] };

/** The definition in a document, or else all that is wrong with it. */
export function readWorkflow(input: unknown): ReadWorkflow {
  const { data, issues = [] } = parse(input);
  if (data) return { workflow: data };
  const counts = new Map<string, number>();
  const errors = issues
    .map(({ path, message }) => ({ path: path.join('.'), message }))
    .filter(({ message }) => {
      const count = (counts.get(message) ?? 0) + 1;
      counts.set(message, count);
      return count <= MOST_ALIKE;
    });
  return { errors };
}

interface Parsed {
  readonly data?: WorkflowDefinition | undefined;
  readonly issues?: readonly Pick<z.core.$ZodIssue, 'path' | 'message'>[] | undefined;
}

function parse(input: unknown): Parsed {
  try {
    const describe = (fault: z.core.$ZodRawIssue) => describeFieldFault(fault, input);
    const { data, error } = workflowSchema.safeParse(input, { error: describe });
    return { data, issues: error?.issues };
  } catch (error) {
    if (!(error instanceof RangeError)) throw error;
    return { issues: [{ path: [], message: 'The workflow is nested too deeply.' }] };
  }
}

/** The faults of one step's own settings. */
export function validateWorkflowStepInputs(step: WorkflowStep): StepInputIssue[] {
  return [...(STEP_INPUT_VALIDATORS[step.type]?.(step) ?? []), ...resultKeyIssues(step)];
}

function* stepInputs({ steps }: WorkflowDefinition): Generator<string> {
  for (const step of allSteps(steps)) {
    for (const { message } of validateWorkflowStepInputs(step)) yield message;
  }
}

/** A configured result key must already be in its clean form. */
export function resultKeyIssues(step: WorkflowStep): StepInputIssue[] {
  const { type, inputs, outputs } = step;
  const configured: [field: string, value: unknown][] = [
    ['outputKey', inputs.outputKey],
    ['responseKey', inputs.responseKey],
    ['errorKey', type === 'ERROR_HANDLER' ? inputs.errorKey : undefined],
    ['key', type === 'VARIABLE_SET' ? inputs.key : undefined],
    ['resultKey', outputs.resultKey],
    ['outputKey', outputs.outputKey],
  ];
  return configured.flatMap(([field, value]) => {
    const key = plainText(value).trim();
    if (!key || cleanResultKey(key) === key) return [];
    const message = `Step "${step.name}" ${field} "${key}" is invalid. Use a stable key beginning with a letter or underscore and containing only letters, numbers, underscores, dots, or hyphens.`;
    return [{ message }];
  });
}

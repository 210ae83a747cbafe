/*
 * Runs a called workflow inside the run of its caller: finds the pinned version, fills its
 * parameters, runs its steps on a bag of their own and writes the outputs into the caller's
 * results. Records, checkpoint and secrets belong to the outer run and come in through `run`; the
 * place of the call keeps its saved state apart. The call is checked and its inputs validated
 * before step records are made, so a refused call leaves none.
 */
import { messageOf } from '#shared/errors';
import type { WorkflowDefinition, WorkflowStep } from '#shared/workflow/definition';
import { type JsonRecord, plainText } from '#shared/workflow/json-value';
import { cleanResultKey } from '#shared/workflow/result-key';
import type { ExecutionBag, StepContext } from '#shared/workflow/step-context';

import { workflowRepo } from '../../database/repos/workflow-repo';
import { parseWorkflow, resolveWorkflowVersion } from '../../records/stored-workflow';
import { withOwnAbort } from '../executor/run-state';
import { executeWorkflowSteps } from '../executor/step-list';
import { filledValue } from '../../step-kit/step-inputs';
import { lookupTemplateValue, renderTemplate } from '../../step-kit/templates/render-template';
import { parseSubWorkflowMapping, validateContractValues } from './contract';
import { checkpointSlots } from './execution-checkpoint';
import { attemptScope, type NestedPlace, type NestedRun, withNestedRuns } from './nested-runs';
import { earlierState, withSuffix } from './nested-steps';
import { assertRunnable } from './run-preflight';

/**
 * Counts the workflows on the call stack, with the top one included.
 */
const MAX_SUB_WORKFLOW_DEPTH = 8;

/** Runs the workflow that a step calls, and publishes what it gives back for the caller. */
export async function runSubWorkflow(
  step: WorkflowStep,
  context: StepContext,
  caller: StepContext,
  run: NestedRun,
  { scope }: NestedPlace,
): Promise<void> {
  const { inputs } = step;
  // A call from the top workflow finds no stack yet. Starting with that workflow's own id makes a
  // call back to it count as recursion too.
  const callStack = context.workflowCallStack ?? [context.workflow.id];
  const called = calledWorkflow(step, callStack);
  assertRunnable(run.task, called);
  // The suffix ties the inner steps to this call: "letter" called by the step "call" becomes
  // "letter::call". Two steps that call the same workflow so keep separate step ids, and begunIds
  // splits ids at the same "::".
  const workflow = {
    ...called,
    steps: called.steps.map((inner) => withSuffix(inner, `::${step.id}`)),
  };

  const params = mappedInputs(inputs.inputMapping, workflow, context);
  // With an empty scope and a step "a" the key is ["call","a"] as JSON. earlierState reads and
  // saveRound writes under this key, so both have to use the same one.
  const place = [...scope, 'call', step.id];
  const key = JSON.stringify(place);
  const records = run.runRecords.create(workflow.steps, {
    prefix: `${step.name} › `,
    restores: true,
  });
  const saved = earlierState(records, run.checkpoint, key);
  const given = calledBag(context.bag, params, run.secrets.of(workflow.id));
  // What was saved lies over the fresh bag, so a resumed call starts with the results it had.
  // `given` stays without them, because saveRound takes it beside the bag.
  const bag: ExecutionBag = {
    ...given,
    ...checkpointSlots(saved),
    results: saved?.results ?? {},
  };
  const scoped: StepContext = {
    ...context,
    ...attemptScope(caller),
    workflow,
    workflowCallStack: [...callStack, workflow.id],
    bag,
    // It sees nothing of them, also in a loop.
    resultsBeforeRound: {},
    persistExecutionState() {
      // Once the attempt is over, steps that still run on must not change the saved state of this
      // call.
      if (!scoped.isOver?.()) run.checkpoint.saveRound(key, bag, given);
    },
  };
  const child = withNestedRuns(withOwnAbort(scoped), run, { records, scope: place });

  const { name, workflowVersion, contract } = workflow;
  caller.log.info(`Entering sub-workflow "${name}" v${workflowVersion}.`);
  await executeWorkflowSteps(child, records);

  // Nothing reaches the caller's results before all steps have ended and the outputs fit the
  // contract.
  const declared = declaredOutputs(workflow, child);
  validateContractValues(contract.outputs, declared, 'output');
  const { results } = caller.bag;
  // Without a usable outputKey the outputs go to 'subWorkflow', where a later call without one
  // replaces them.
  results[cleanResultKey(inputs.outputKey) || 'subWorkflow'] = declared;
  for (const [key, written] of Object.entries(parseSubWorkflowMapping(inputs.outputMapping))) {
    const target = cleanResultKey(key);
    // "summary" and "results.summary" name the same result. The lookup reads the results of the
    // called workflow itself, so a mapping may also take one that its contract does not declare.
    const source = plainText(written)
      .trim()
      .replace(/^results\./, '');
    if (!target || !source) continue;
    const value = lookupTemplateValue(`results.${source}`, child);
    // Only a missing value fails. A result that is null is handed on.
    if (value === undefined) {
      throw new Error(`Sub-workflow output mapping references missing results.${source}.`);
    }
    results[target] = value;
  }
  const count = Object.keys(declared).length;
  caller.log.info(`Sub-workflow "${name}" completed with ${count} declared output(s).`);
}

function calledWorkflow(
  { inputs }: WorkflowStep,
  callStack: readonly string[],
): WorkflowDefinition {
  const id = plainText(inputs.workflowId).trim();
  const version = plainText(inputs.workflowVersion).trim();
  if (!id || !version) throw new Error('Sub-workflow requires workflowId and workflowVersion.');
  // Comes before the lookup, so a recursion is reported even when the target is missing or
  // disabled.
  assertSubWorkflowCallAllowed(callStack, id);

  const stored = workflowRepo.get(id);
  if (!stored) throw new Error(`Sub-workflow not found: ${id}`);
  // The current definition gives the name and the switch; the pinned version is what runs.
  const current = valid(`Sub-workflow "${id}" is invalid`, () => parseWorkflow(stored.jsonContent));
  const { name } = current;
  // The switch counts for every version.
  if (!current.enabled) throw new Error(`Sub-workflow "${name}" is disabled.`);
  const pinned = `Sub-workflow "${name}" pinned version ${version}`;
  const called = valid(`${pinned} is invalid`, () => resolveWorkflowVersion(current, version));
  if (!called) {
    throw new Error(`${pinned} is unavailable. Review the component before running it.`);
  }
  return called;
}

/**
 * Puts the failure in front of the reader's own message and keeps the first error as the cause.
 */
function valid<Result>(failure: string, read: () => Result): Result {
  try {
    return read();
  } catch (error) {
    throw new Error(`${failure}: ${messageOf(error)}`, { cause: error });
  }
}

function assertSubWorkflowCallAllowed(callStack: readonly string[], target: string): void {
  // Compares ids without versions, so another version of a workflow on the stack is refused as
  // well.
  if (callStack.includes(target)) {
    const path = [...callStack, target].join(' -> ');
    throw new Error(`Sub-workflow recursion detected: ${path}`);
  }
  // The stack holds the caller too: with eight ids on it the next call fails, which leaves room
  // for seven calls below the top workflow.
  if (callStack.length >= MAX_SUB_WORKFLOW_DEPTH) {
    throw new Error(`Sub-workflow nesting exceeds the maximum depth of ${MAX_SUB_WORKFLOW_DEPTH}.`);
  }
}

function mappedInputs(
  mapping: unknown,
  { contract }: WorkflowDefinition,
  context: StepContext,
): JsonRecord {
  const mapped = Object.entries(parseSubWorkflowMapping(mapping)).map(([key, value]) => {
    // Numbers, lists and objects in the mapping hold no template at their top and go on unchanged.
    if (typeof value !== 'string') return [key, value];
    const text = renderTemplate(value, context);
    const coerced = filledValue(text, value, (template, place) =>
      renderTemplate(template, context, place),
    );
    // What is to be a text stays as it is written: a postal code is no number.
    const isText = contract.inputs.some((field) => field.key === key && field.type === 'string');
    // For a field of type string, a template that renders to "01234" stays "01234", even if
    // filledValue made a number of it. A null stays null for each type.
    return [key, isText && coerced !== null ? text : coerced];
  });
  const defaults = contract.inputs
    .filter(({ defaultValue }) => defaultValue !== undefined)
    .map(({ key, defaultValue }) => [key, defaultValue]);
  // Mapped values win over defaults, also when they are null: a default of 3 with a mapped 5 gives
  // 5. Validation comes after the merge, so a default can fill a required field.
  const params: JsonRecord = { ...Object.fromEntries(defaults), ...Object.fromEntries(mapped) };
  validateContractValues(contract.inputs, params, 'input');
  return params;
}

function calledBag(
  bag: ExecutionBag,
  params: JsonRecord,
  secretsCache: Readonly<Record<string, string>>,
): ExecutionBag {
  const { message } = params;
  // A shallow copy: the called workflow starts without the caller's results and with its own
  // secrets, while the other slots are shared with the caller. The caller's message stays unless
  // the parameters bring one that is a text.
  return {
    ...bag,
    results: {},
    input: {
      ...bag.input,
      message: typeof message === 'string' ? message : bag.input.message,
      params,
    },
    secretsCache,
  };
}

/** All results, when the workflow does not say which ones it gives. */
function declaredOutputs({ contract }: WorkflowDefinition, child: StepContext): JsonRecord {
  if (contract.outputs.length === 0) return { ...child.bag.results };
  // Declared outputs without a value are left out, so that validateContractValues sees them as
  // missing and not as undefined entries.
  const found = contract.outputs.map(({ key }) => [
    key,
    lookupTemplateValue(`results.${key}`, child),
  ]);
  return Object.fromEntries(found.filter(([, value]) => value !== undefined));
}

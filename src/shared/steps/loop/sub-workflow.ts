/*
 * Describes the step that runs another workflow and takes over what it found. Its result names are
 * not fixed: besides the output key, the keys on the left of outputMapping become results of this
 * workflow. The same cleaning function serves both the naming and the validation, so a key that
 * cleaning would change is reported instead of quietly turning up under another name.
 */
import { resultKeyField } from '#shared/steps/editor-fields';
import { fault, isUnset, required, rules } from '#shared/steps/input-rules';
import { byOutputKey } from '#shared/steps/result-key-rules';
import type { StepFacts } from '#shared/steps/step-facts';
import { SEMANTIC_VERSION } from '#shared/workflow/definition';
import { cleanResultKey } from '#shared/workflow/result-key';
import { objectInput, stepIssue, stringInput } from '#shared/workflow/step-inputs';

/**
 * The version must match SEMANTIC_VERSION, so a blank one is refused. Both mappings may be left
 * unset, but one that is set has to be readable as an object.
 */
export const facts: StepFacts = {
  contract: {
    type: 'SUB_WORKFLOW',
    title: 'Sub-Workflow',
    category: 'control',
    description: 'Executes another workflow by ID and receives its outputs.',
    inputs: { workflowId: '', workflowVersion: '1.0.0', outputKey: 'subWorkflow' },
    requiredInputs: ['workflowId', 'workflowVersion'],
    outputs: [{ key: 'subWorkflow', type: 'object', description: 'Sub-workflow output bag' }],
  },
  destructive: false,
  taskStatus: 'EXECUTING',
  capability: 'execute bundled reusable workflows and their capabilities',
  resultKeys: (step) => {
    // A missing or unreadable mapping counts as empty, so the names can be worked out even for a
    // step that is still being filled in.
    const mapped = Object.keys(objectInput(step, 'outputMapping') ?? {}).map(cleanResultKey);
    // Keys that clean to an empty text are dropped, and the set removes repeats. With outputKey
    // left at its default, a mapping of "invoice" to "results.invoice" adds invoice after
    // subWorkflow.
    return [...new Set([...byOutputKey('subWorkflow')(step), ...mapped.filter(Boolean)])];
  },
  validate: rules(
    'Sub-workflow',
    required('workflowId', 'requires a target workflow.'),
    fault((step) =>
      SEMANTIC_VERSION.test(stringInput(step, 'workflowVersion'))
        ? undefined
        : 'requires a pinned semantic workflow version.',
    ),
    ...['inputMapping', 'outputMapping'].map((key) =>
      fault((step) =>
        isUnset(step.inputs[key]) || objectInput(step, key)
          ? undefined
          : `requires ${key} to be a JSON object.`,
      ),
    ),
    (step, label) =>
      Object.keys(objectInput(step, 'outputMapping') ?? {})
        .filter((key) => cleanResultKey(key) !== key)
        .map((key) => stepIssue(step, label, `has invalid parent output key "${key}".`)),
  ),
  editor: {
    group: 'flow',
    label: 'Run a Workflow',
    description: 'Runs another workflow, and takes over what it found.',
    icon: 'workflow',
    alsoFoundAs: 'reuse, call, other workflow',
    inputs: [
      { key: 'workflowId', label: 'Workflow', kind: 'workflow', required: true },
      {
        key: 'inputMapping',
        label: 'What it gets (JSON)',
        kind: 'textarea',
        placeholder: '{\n  "customer": "{{ input.params.customer }}"\n}',
      },
      {
        key: 'outputMapping',
        label: 'What to take over (JSON)',
        kind: 'textarea',
        placeholder: '{\n  "invoice": "results.invoice"\n}',
        help: 'New names on the left, results of that workflow on the right.',
      },
      resultKeyField('subWorkflow'),
    ],
  },
};

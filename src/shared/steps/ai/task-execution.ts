/*
 * Describes the step that carries out the generated tasks, and checks its one setting, the time
 * allowed for each task.
 */
import { fault, rules } from '#shared/steps/input-rules';
import { byResultKey } from '#shared/steps/result-key-rules';
import type { StepFacts } from '#shared/steps/step-facts';
import { isTemplate, stringInput } from '#shared/workflow/step-inputs';

/**
 * The key totalEdits is also a result of the agentic coding step. The default of 300000 ms is
 * written in the contract, the hints for models and the placeholder, with the help text explaining
 * it.
 */
export const facts: StepFacts = {
  contract: {
    type: 'TASK_EXECUTION',
    title: 'Task Execution',
    category: 'ai',
    description: 'Executes implementation tasks in the workspace.',
    inputs: { subTaskTimeoutMs: '300000' },
    requiredInputs: [],
    outputs: [
      { key: 'totalEdits', type: 'number', description: 'Total file edits performed across tasks' },
    ],
  },
  destructive: true,
  taskStatus: 'EXECUTING',
  capability: 'execute workspace tasks',
  draftName: 'Execute Tasks',
  namesItsResult: true,
  resultKeys: byResultKey('totalEdits'),
  validate: rules(
    'Task Execution',
    fault((step) => {
      const text = stringInput(step, 'subTaskTimeoutMs');
      const value = Number(text);
      // Blank is let through first, as Number('') is 0 and would fail the range. A template passes
      // because its value is not known until the run. Text such as "5 min" becomes NaN, for which
      // both comparisons are false, so it is reported. The ends are included: 5000 passes and 4999
      // does not.
      return !text || isTemplate(text) || (value >= 5000 && value <= 3_600_000)
        ? undefined
        : `has an invalid subTaskTimeoutMs "${text}". Provide a number between 5000 and 3600000 (ms).`;
    }),
  ),
  minimumSeconds: 900,
  agent: 'required',
  forModels: {
    does: 'execute generated implementation tasks',
    inputs: { subTaskTimeoutMs: '300000' },
    briefInputs: {},
  },
  editor: {
    group: 'pipeline',
    description: 'Has an agent do the tasks, one after the other.',
    icon: 'play',
    inputs: [
      {
        key: 'subTaskTimeoutMs',
        label: 'Time for each task (milliseconds)',
        kind: 'text',
        placeholder: '300000',
        help: '300000 is five minutes.',
      },
    ],
  },
};

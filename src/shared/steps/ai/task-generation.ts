/*
 * Describes, as data alone, the step that splits a plan into tasks and reports how many there are.
 */
import { byResultKey } from '#shared/steps/result-key-rules';
import type { StepFacts } from '#shared/steps/step-facts';

/**
 * The editor entry names results.implementationPlan, the key declared by the plan step, so the two
 * must be renamed together. The declared result is a count; the tasks themselves are not among the
 * outputs.
 */
export const facts: StepFacts = {
  contract: {
    type: 'TASK_GENERATION',
    title: 'Task Generation',
    category: 'ai',
    description: 'Breaks down an implementation plan into executable tasks.',
    inputs: {},
    requiredInputs: [],
    outputs: [
      { key: 'generatedTaskCount', type: 'number', description: 'Count of tasks generated' },
    ],
  },
  destructive: false,
  taskStatus: 'GENERATING_TASKS',
  capability: 'send workflow data to configured AI providers',
  validate: null,
  draftName: 'Generate Tasks',
  namesItsResult: true,
  resultKeys: byResultKey('generatedTaskCount'),
  minimumSeconds: 120,
  agent: 'required',
  forModels: { does: 'turn a plan into implementation tasks', inputs: {} },
  editor: {
    group: 'pipeline',
    description: 'Splits the plan into single tasks.',
    icon: 'tasks',
    reads: 'results.implementationPlan',
  },
};

/*
 * Describes, as data alone, the step that writes a phased plan from the analysis made before it.
 */
import { byResultKey } from '#shared/steps/result-key-rules';
import type { StepFacts } from '#shared/steps/step-facts';

/**
 * The editor entry names results.analysis, the key that the prompt analysis step declares, and the
 * task generation step in turn names results.implementationPlan. Renaming either key here means
 * changing the neighbouring step too. There are no inputs, so there is nothing to validate.
 */
export const facts: StepFacts = {
  contract: {
    type: 'IMPLEMENTATION_PLAN',
    title: 'Implementation Plan',
    category: 'ai',
    description: 'Generates a phased engineering implementation plan.',
    inputs: {},
    requiredInputs: [],
    outputs: [
      {
        key: 'implementationPlan',
        type: 'string',
        description: 'Markdown implementation plan document',
      },
    ],
  },
  destructive: false,
  taskStatus: 'PLANNING',
  capability: 'send workflow data to configured AI providers',
  validate: null,
  draftName: 'Create Plan',
  namesItsResult: true,
  resultKeys: byResultKey('implementationPlan'),
  minimumSeconds: 180,
  agent: 'required',
  forModels: { does: 'create an engineering or execution plan', inputs: {} },
  editor: {
    group: 'pipeline',
    description: 'Writes a plan of what has to be done, in which order.',
    icon: 'list-ordered',
    reads: 'results.analysis',
  },
};

import type { StepFacts } from '#shared/steps/step-facts';

export const switchStep: StepFacts = {
  contract: {
    type: 'SWITCH',
    title: 'Switch (Multi-Case)',
    category: 'control',
    description: 'Multi-branch routing based on matched rules.',
    inputs: {},
    requiredInputs: [],
    outputs: [],
  },
  destructive: false,
  taskStatus: 'EXECUTING',
  draftName: 'Switch',
  forModels: { does: 'multiple cases', inputs: null },
};

import type { StepFacts } from '#shared/steps/step-facts';

export const conditionStep: StepFacts = {
  contract: {
    type: 'CONDITION',
    title: 'Condition (If/Else)',
    category: 'control',
    description: 'Conditional branching based on variable rules.',
    inputs: {},
    requiredInputs: [],
    outputs: [],
  },
  destructive: false,
  taskStatus: 'EXECUTING',
  draftName: 'Condition',
  forModels: { does: 'if/else', inputs: null },
};

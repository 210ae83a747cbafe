import { byResultKey } from '#shared/steps/result-key-rules';
import type { StepFacts } from '#shared/steps/step-facts';

export const taskGenerationStep: StepFacts = {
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
  resultKeys: byResultKey('generatedTaskCount'),
  minimumSeconds: 120,
  needsAi: true,
  forModels: { does: 'turn a plan into implementation tasks', inputs: {} },
};

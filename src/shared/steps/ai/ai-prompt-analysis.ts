import { byResultKey } from '#shared/steps/result-key-rules';
import type { StepFacts } from '#shared/steps/step-facts';

export const aiPromptAnalysisStep: StepFacts = {
  contract: {
    type: 'AI_PROMPT_ANALYSIS',
    title: 'AI Prompt Analysis',
    category: 'ai',
    description:
      'Analyzes user input/intent and generates structured project or execution requirements.',
    inputs: {},
    requiredInputs: [],
    outputs: [
      {
        key: 'analysis',
        type: 'string',
        description: 'Structured analysis and clarification of requirements',
      },
    ],
  },
  resultKeys: byResultKey('analysis'),
  minimumSeconds: 120,
  needsAi: true,
  forModels: { does: 'analyse the task prompt', inputs: {} },
};

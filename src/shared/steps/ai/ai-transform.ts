import { required, rules, whole } from '#shared/steps/input-rules';
import { byOutputKey } from '#shared/steps/result-key-rules';
import type { StepFacts } from '#shared/steps/step-facts';

export const aiTransformStep: StepFacts = {
  contract: {
    type: 'AI_TRANSFORM',
    title: 'AI Transform',
    category: 'ai',
    description: 'Custom AI transformation or analysis using configured prompts and context.',
    inputs: { prompt: 'Summarize: {{ input.message }}', outputKey: 'aiResult' },
    requiredInputs: ['prompt'],
    outputs: [
      {
        key: 'aiResult',
        type: 'string',
        description: 'Text or structured response produced by the AI model',
      },
    ],
  },
  destructive: false,
  taskStatus: 'EXECUTING',
  draftName: 'AI Step',
  spellings: ['AITRANSFORM', 'TRANSFORM', 'AISTEP', 'CUSTOM'],
  resultKeys: byOutputKey('aiResult'),
  validate: rules(
    'AI Transform',
    required('prompt', 'requires a prompt.'),
    whole('maxPages', 1, 20),
  ),
  minimumSeconds: 120,
  agent: 'required',
  defaultInputs: {
    prompt: '{{ input.message }}',
    includeContext: 'yes',
    attachments: 'auto',
    outputKey: 'aiResult',
  },
  forModels: {
    does: 'custom AI processing',
    inputs: {
      prompt: 'Summarize: {{ input.message }}',
      includeContext: 'yes|no',
      attachments: 'auto|none',
      outputKey: 'aiResult',
      outputPath: '',
    },
  },
};

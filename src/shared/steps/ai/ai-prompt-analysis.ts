/*
 * Describes, as data alone, the step that turns a request into written requirements, and names the
 * result under which later steps find them.
 */
import { byResultKey } from '#shared/steps/result-key-rules';
import type { StepFacts } from '#shared/steps/step-facts';

/**
 * The step takes no inputs, hence the empty records and a validate of null. The key 'analysis' is
 * used in the contract and in resultKeys, and the plan step names it as results.analysis in its
 * editor entry, so a new name has to reach all three.
 */
export const facts: StepFacts = {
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
  destructive: false,
  taskStatus: 'ANALYZING',
  capability: 'send workflow data to configured AI providers',
  validate: null,
  draftName: 'Analyse Requirement',
  spellings: ['AIPROMPTANALYSIS', 'ANALYSEREQUIREMENT', 'ANALYZEREQUIREMENT'],
  namesItsResult: true,
  resultKeys: byResultKey('analysis'),
  minimumSeconds: 120,
  agent: 'required',
  forModels: { does: 'analyse the task prompt', inputs: {} },
  editor: {
    group: 'pipeline',
    description: 'Works out what a request asks for, before anything is built.',
    icon: 'compass',
    reads: 'input.message, task.prompt',
  },
};

import { option, rules } from '#shared/steps/input-rules';
import type { StepFacts } from '#shared/steps/step-facts';

export const logOutputStep: StepFacts = {
  contract: {
    type: 'LOG_OUTPUT',
    title: 'Log Output',
    category: 'core',
    description: 'Logs specified result variables to app console.',
    inputs: { label: 'Checkpoint', keys: 'aiResult', level: 'info' },
    requiredInputs: [],
    outputs: [],
  },
  destructive: false,
  taskStatus: 'EXECUTING',
  safeToTry: true,
  draftName: 'Log Output',
  validate: rules('Log Output', option('level', 'info', 'warn', 'error')),
  defaultInputs: { level: 'info' },
  forModels: {
    does: 'write selected outputs to the application logs',
    inputs: { label: 'Checkpoint', keys: 'aiResult,httpResponse', level: 'info|warn|error' },
  },
};

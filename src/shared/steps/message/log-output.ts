/*
 * Describes the step that writes chosen results to the log as a checkpoint. It produces no results
 * of its own: the outputs list is empty and no result keys are declared, so later steps have
 * nothing to refer to. It is also marked as safe to try, in contrast to the steps that send or
 * delete something.
 */
import { option, rules } from '#shared/steps/input-rules';
import type { StepFacts } from '#shared/steps/step-facts';

/**
 * A level outside info, warn and error is refused. Blank keys mean that all results are logged,
 * which furtherReads declares, as no single input names them.
 */
export const facts: StepFacts = {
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
  editor: {
    group: 'flow',
    description: 'Writes results into the log, so that you can see what a step found.',
    icon: 'logs',
    alsoFoundAs: 'print, debug, note, show',
    inputs: [
      { key: 'label', label: 'Heading', kind: 'text', placeholder: 'Checkpoint' },
      {
        key: 'keys',
        label: 'Results',
        kind: 'text',
        placeholder: 'summary, table',
        help: 'Leave blank to write all.',
      },
      {
        key: 'level',
        label: 'Mark as',
        kind: 'select',
        options: ['info', 'warn', 'error'],
        optionLabels: ['Information', 'Warning', 'Error'],
      },
    ],
    furtherReads: { results: 'Reads workflow results to log as a checkpoint' },
  },
};

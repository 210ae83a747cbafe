/*
 * Declares the waiting step as plain data, together with the range check on its duration.
 */
import { number, rules } from '#shared/steps/input-rules';
import type { StepFacts } from '#shared/steps/step-facts';

/**
 * The limits 0.001 and 3600 are in seconds, and the help text of the field repeats the upper one,
 * so the two must change together. The same holds for the duration '5', which stands in the
 * contract, the defaults, the model example and the editor. The message is optional, and no rule
 * checks it.
 */
export const facts: StepFacts = {
  contract: {
    type: 'DELAY',
    title: 'Delay / Wait',
    category: 'core',
    description: 'Waits for specified seconds before continuing.',
    inputs: { duration: '5' },
    requiredInputs: ['duration'],
    outputs: [],
  },
  destructive: false,
  taskStatus: 'EXECUTING',
  draftName: 'Wait',
  spellings: ['WAIT', 'SLEEP', 'PAUSE'],
  validate: rules('Delay', number('duration', 0.001, 3600)),
  defaultInputs: { duration: '5' },
  forModels: { does: 'wait before continuing', inputs: { duration: '5', message: 'Waiting' } },
  editor: {
    group: 'flow',
    description: 'Pauses the run for a while.',
    icon: 'clock',
    alsoFoundAs: 'pause, sleep, later, timer, wait',
    inputs: [
      {
        key: 'duration',
        label: 'Seconds',
        kind: 'text',
        required: true,
        placeholder: '5',
        help: 'An hour is 3600 seconds, the most that is possible.',
      },
      { key: 'message', label: 'Note in the log', kind: 'text', placeholder: 'Waiting' },
    ],
    startInputs: { duration: '5' },
  },
};

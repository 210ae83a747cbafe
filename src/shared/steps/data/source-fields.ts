/*
 * Two form descriptors that share the key `source`: an optional text box for steps that read
 * prose, and a required line for steps that read data.
 */
import type { StepFieldDescriptor } from '#shared/steps/step-editor';

export const textSourceField: StepFieldDescriptor = {
  key: 'source',
  label: 'Text',
  kind: 'textarea',
  placeholder: '{{ input.message }}',
  help: 'Leave blank to use the message and the files that started the run.',
};

export const dataSourceField: StepFieldDescriptor = {
  key: 'source',
  label: 'Data',
  kind: 'text',
  required: true,
  placeholder: 'results.extractedData',
  help: 'What an earlier step has found.',
};

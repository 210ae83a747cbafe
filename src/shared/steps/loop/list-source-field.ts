/*
 * The list field that both loop steps show, so that their source input reads alike.
 */
import type { StepFieldDescriptor } from '#shared/steps/step-editor';

export const listSourceField: StepFieldDescriptor = {
  key: 'source',
  label: 'List',
  kind: 'text',
  required: true,
  placeholder: 'results.table',
  help: 'A list that an earlier step has found, or one that came with the run.',
};

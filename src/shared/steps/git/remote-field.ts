/*
 * Defines one shared editor field for the remote, so steps that list it show the same wording.
 */
import type { StepFieldDescriptor } from '#shared/steps/step-editor';

export const remoteField: StepFieldDescriptor = {
  key: 'remote',
  label: 'Remote',
  kind: 'text',
  placeholder: 'origin',
  section: 'Authentication',
};

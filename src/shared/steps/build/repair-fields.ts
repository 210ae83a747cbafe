/*
 * Builds the form fields that the bug fixing and build verification steps have in common, ending
 * with those for sandbox and toolchain.
 */
import { sandboxFields, toolchainFields } from '#shared/steps/editor-fields';
import type { StepFieldDescriptor } from '#shared/steps/step-editor';

/**
 * Only the help of maxRepairAttempts differs between the callers, so it is the one parameter. Each
 * call builds a new list.
 */
export const repairFields = (help: string): readonly StepFieldDescriptor[] => [
  { key: 'maxRepairAttempts', label: 'Most repairs', kind: 'text', placeholder: '5', help },
  {
    key: 'buildCommand',
    label: 'Build command',
    kind: 'text',
    placeholder: 'npm run build',
    help: 'Leave blank to let Orvane find out how the project is built.',
  },
  { key: 'testCommand', label: 'Test command', kind: 'text', placeholder: 'npm test' },
  {
    key: 'env',
    label: 'Environment variables',
    kind: 'textarea',
    placeholder: 'NODE_ENV=test',
    help: 'One a line.',
    section: 'Advanced execution',
  },
  ...sandboxFields(),
  ...toolchainFields(),
];

/*
 * The attachments field shared by the message steps; several files go into one comma-separated
 * text.
 */
import type { StepFieldDescriptor } from '#shared/steps/step-editor';

export const attachmentsField: StepFieldDescriptor = {
  key: 'attachments',
  label: 'Attachments',
  kind: 'text',
  placeholder: 'reports/summary.pdf',
  help: 'Files of the workspace, separated by commas.',
};

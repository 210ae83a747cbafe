/*
 * Describes the notification step as data for the editor, the engine and the models that write
 * workflows, plus two hooks on its inputs. `validate` holds the rule for `level`, while
 * `correctInputs` puts a usable channel list into generated steps. It has no result keys and no
 * outputs, so later steps find nothing of it to read.
 */
import { option, rules } from '#shared/steps/input-rules';
import type { StepFacts } from '#shared/steps/step-facts';

/**
 * The four levels stand both in `validate` and in the editor's `options`, and `optionLabels` pairs
 * with them by position, so a new level has to go into all three at the same place.
 */
export const facts: StepFacts = {
  contract: {
    type: 'NOTIFICATION',
    title: 'Notification',
    category: 'notification',
    description: 'Sends in-app, desktop, Slack, or email notifications.',
    inputs: { title: 'Workflow Notice', message: 'Status: {{ task.name }}' },
    requiredInputs: [],
    outputs: [],
  },
  destructive: false,
  taskStatus: 'EXECUTING',
  capability: 'send desktop or webhook notifications',
  draftName: 'Notify',
  spellings: ['SENDNOTIFICATION', 'NOTIFY'],
  validate: rules('Notification', option('level', 'info', 'success', 'warning', 'error')),
  defaultInputs: { message: 'Workflow completed.' },
  // A single name is not kept: `channels: 'slack'` becomes `['toast']`, as does a missing value.
  // An array passes as it is, even an empty one.
  correctInputs: ({ channels }) => ({ channels: Array.isArray(channels) ? channels : ['toast'] }),
  forModels: {
    does: 'in-app, desktop, e-mail or Slack notification',
    inputs: {
      channels: ['toast', 'desktop', 'email', 'slack'],
      title: 'Workflow finished',
      message: '{{ results.aiResult }}',
    },
    briefInputs: { channels: ['desktop', 'email', 'slack'], message: 'Done' },
  },
  editor: {
    group: 'communication',
    description: 'Tells you or your team something, in Orvane, on the desktop, by e-mail or Slack.',
    icon: 'bell',
    alsoFoundAs: 'alert, tell, inform, post, message, slack, remind, popup',
    inputs: [
      { key: 'channels', label: 'Send to', kind: 'channels', required: true },
      {
        key: 'title',
        label: 'Title',
        kind: 'text',
        placeholder: 'Report is ready',
        help: 'Leave blank to use the name of the workflow.',
      },
      {
        key: 'message',
        label: 'Message',
        kind: 'textarea',
        placeholder: '{{ task.name }} is done.',
      },
      {
        key: 'level',
        label: 'Kind of message',
        kind: 'select',
        options: ['info', 'success', 'warning', 'error'],
        optionLabels: ['Information', 'Success', 'Warning', 'Error'],
      },
    ],
    startInputs: { channels: ['desktop'] },
    furtherReads: { 'input, task, results': 'Notification message supports {{ }} bindings' },
  },
};

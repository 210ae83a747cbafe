import { option, rules } from '#shared/steps/input-rules';
import type { StepFacts } from '#shared/steps/step-facts';

export const notificationStep: StepFacts = {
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
  draftName: 'Notify',
  spellings: ['SENDNOTIFICATION', 'NOTIFY'],
  validate: rules('Notification', option('level', 'info', 'success', 'warning', 'error')),
  defaultInputs: { message: 'Workflow completed.' },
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
};

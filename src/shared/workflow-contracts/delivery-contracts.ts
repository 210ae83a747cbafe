/*
 * Declares the steps that send something out, along with a few small core steps for logging and
 * waiting. The contracts are plain data, and their samples pick up results that other steps
 * declare: EMAIL_SEND puts renderedTemplate in its body, and CHANNEL_REPLY sends aiResult. Those
 * names must stay in line with the contracts that declare them.
 */
import type { StepType } from '#shared/step-types';
import type { StepContract } from '#shared/workflow-contracts/step-contract';

/**
 * Two categories meet here, 'notification' and 'core', so the category has to be read from the
 * entry. LOG_OUTPUT names its variable bare, 'aiResult', without the results prefix or braces used
 * by CHANNEL_REPLY. The duration of DELAY is a string that counts seconds, so '5' is five seconds,
 * not milliseconds.
 */
export const deliveryContracts = {
  NOTIFICATION: {
    type: 'NOTIFICATION',
    title: 'Notification',
    category: 'notification',
    description: 'Sends in-app, desktop, Slack, or email notifications.',
    inputs: { title: 'Workflow Notice', message: 'Status: {{ task.name }}' },
    requiredInputs: [],
    outputs: [],
  },
  EMAIL_SEND: {
    type: 'EMAIL_SEND',
    title: 'Email Send',
    category: 'notification',
    description: 'Sends an email with body and attachments.',
    inputs: {
      to: '{{ input.params.email }}',
      subject: 'Report',
      body: '{{ results.renderedTemplate }}',
    },
    requiredInputs: ['to', 'subject'],
    outputs: [
      { key: 'emailSent', type: 'boolean', description: 'True if email sent successfully' },
    ],
  },
  CHANNEL_REPLY: {
    type: 'CHANNEL_REPLY',
    title: 'Channel Reply',
    category: 'notification',
    description: 'Sends reply message back to trigger chat channel.',
    inputs: { message: '{{ results.aiResult }}', provider: 'telegram' },
    requiredInputs: ['message'],
    outputs: [{ key: 'replied', type: 'boolean', description: 'True if reply dispatched' }],
  },
  LOG_OUTPUT: {
    type: 'LOG_OUTPUT',
    title: 'Log Output',
    category: 'core',
    description: 'Logs specified result variables to app console.',
    inputs: { label: 'Checkpoint', keys: 'aiResult', level: 'info' },
    requiredInputs: [],
    outputs: [],
  },
  DELAY: {
    type: 'DELAY',
    title: 'Delay / Wait',
    category: 'core',
    description: 'Waits for specified seconds before continuing.',
    inputs: { duration: '5' },
    requiredInputs: ['duration'],
    outputs: [],
  },
  DESKTOP_ACTION: {
    type: 'DESKTOP_ACTION',
    title: 'Legacy Desktop Action',
    category: 'core',
    description: 'Deprecated legacy action.',
    inputs: {},
    requiredInputs: [],
    outputs: [],
  },
} satisfies Partial<Record<StepType, StepContract>>;

import { option, rules } from '#shared/steps/input-rules';
import { byResultKey } from '#shared/steps/result-key-rules';
import type { StepFacts } from '#shared/steps/step-facts';

export const emailSendStep: StepFacts = {
  contract: {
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
  destructive: true,
  taskStatus: 'EXECUTING',
  comesLater: true,
  draftName: 'Send Email',
  namesItsResult: true,
  resultKeys: byResultKey('emailSent'),
  validate: rules('Email', option('bodyFormat', 'text', 'markdown', 'html')),
  defaultInputs: { bodyFormat: 'html' },
  forModels: {
    does: 'send e-mail',
    inputs: {
      to: 'person@example.com',
      cc: '',
      bcc: '',
      subject: 'Report',
      bodyFormat: 'text|markdown|html',
      body: '{{ results.renderedTemplate }}',
      attachments: '{{ results.exportedDocument }}',
    },
  },
};

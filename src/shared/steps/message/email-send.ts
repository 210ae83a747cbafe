/*
 * Describes the step that sends an e-mail, with its contract, its one input check and its form.
 * Attachments use the field shared with the chat reply, so both steps take files in the same
 * notation. The rarely needed inputs, such as copies and the sending account, sit in a section of
 * their own. Like the chat reply, it is marked as destructive and declares its result through
 * byResultKey, having no outputKey input.
 */
import { option, rules } from '#shared/steps/input-rules';
import { attachmentsField } from '#shared/steps/message/attachments-field';
import { byResultKey } from '#shared/steps/result-key-rules';
import type { StepFacts } from '#shared/steps/step-facts';

/**
 * The rule checks bodyFormat alone, and its three words have to stay the same as the options of
 * the form and the text shown to models. A blank recipient gets through this check, which fits the
 * form: there, leaving it blank means answering the e-mail that started the run. The example for
 * models attaches results.exportedDocument, so an attachment can come from an earlier step as well
 * as from a typed path.
 */
export const facts: StepFacts = {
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
  capability: 'send email',
  draftName: 'Send Email',
  namesItsResult: true,
  resultKeys: byResultKey('emailSent'),
  validate: rules('Email', option('bodyFormat', 'text', 'markdown', 'html')),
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
  editor: {
    group: 'communication',
    description: 'Sends an e-mail, with files if you like.',
    icon: 'send',
    alsoFoundAs: 'mail, e-mail, email, letter, message',
    inputs: [
      {
        key: 'to',
        label: 'To',
        kind: 'text',
        placeholder: 'person@example.com',
        help: 'Separate several people with commas. Leave blank to answer the e-mail that started the run.',
      },
      { key: 'subject', label: 'Subject', kind: 'text', placeholder: 'Your weekly report' },
      {
        key: 'body',
        label: 'Text',
        kind: 'textarea',
        placeholder: 'Hello,\n\nhere is the report.',
      },
      {
        key: 'bodyFormat',
        label: 'Text is written as',
        kind: 'select',
        options: ['text', 'markdown', 'html'],
        optionLabels: ['Plain text', 'Markdown', 'HTML'],
      },
      attachmentsField,
      { key: 'cc', label: 'Copy to', kind: 'text', section: 'More' },
      { key: 'bcc', label: 'Hidden copy to', kind: 'text', section: 'More' },
      {
        key: 'providerId',
        label: 'Id of the sending e-mail account',
        kind: 'text',
        help: 'Leave blank to use the first e-mail account that is ready.',
        section: 'More',
      },
    ],
  },
};

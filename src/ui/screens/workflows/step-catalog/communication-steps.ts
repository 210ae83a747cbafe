/*
 * Describes the steps that send something to people: a notification, an e-mail, or an answer in a
 * chat. Each entry pairs a step type with its wording, its icon and the fields of its form; the
 * entries are plain data and send nothing themselves. The key of a field names the input that it
 * fills, while label, help and placeholder are only wording for the person at the form.
 */
import type { StepDescription, StepFieldDescriptor } from './step-entry';

/**
 * EMAIL_SEND and CHANNEL_REPLY both hold this very object, so a change here reaches both forms;
 * wording for one of them alone needs a copy. Several paths go into the one line of text, as in
 * 'reports/summary.pdf, reports/table.csv'.
 */
const attachments: StepFieldDescriptor = {
  key: 'attachments',
  label: 'Attachments',
  kind: 'text',
  placeholder: 'reports/summary.pdf',
  help: 'Files of the workspace, separated by commas.',
};

/**
 * In a select, options holds the values and optionLabels the words for them, matched by position:
 * 'markdown' is second in bodyFormat, and so is 'Markdown'. Add, remove or move an entry in both
 * lists together. Fields belong to the same section by repeating its exact text, so a new spelling
 * of 'More' would name another section.
 */
export const communicationSteps: readonly StepDescription[] = [
  {
    type: 'NOTIFICATION',
    description: 'Tells you or your team something, in Orvane, on the desktop, by e-mail or Slack.',
    icon: 'bell',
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
  },
  {
    type: 'EMAIL_SEND',
    description: 'Sends an e-mail, with files if you like.',
    icon: 'send',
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
      attachments,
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
  {
    type: 'CHANNEL_REPLY',
    description: 'Answers in the chat whose message started the run.',
    icon: 'message',
    inputs: [
      {
        key: 'message',
        label: 'Answer',
        kind: 'textarea',
        placeholder: 'Thank you, we are looking into it.',
      },
      attachments,
      {
        key: 'chatId',
        label: 'Another chat',
        kind: 'text',
        help: 'The id of a chat. Leave blank to answer where the message came from.',
        section: 'Without a chat trigger',
      },
      {
        key: 'provider',
        label: 'Chat service',
        kind: 'text',
        placeholder: 'telegram',
        section: 'Without a chat trigger',
      },
      {
        key: 'triggerId',
        label: 'Id of the chat trigger whose bot answers',
        kind: 'text',
        section: 'Without a chat trigger',
      },
    ],
  },
];

import { standInStep } from '../stand-in-step';

export const handler = standInStep('EMAIL_SEND', (settings) => ({
  to: settings.shown('to', '{{ input.params.email.from }}'),
  subject: settings.shown('subject', 'auto'),
  attachments: settings.shown('attachments', 'none'),
}));

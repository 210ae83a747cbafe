import { standInStep } from '../stand-in-step';

export const handler = standInStep('CHANNEL_REPLY', (settings) => ({
  provider: settings.shown('provider', 'trigger channel'),
  chatId: settings.shown('chatId', 'trigger chat'),
  attachments: settings.shown('attachments', 'none'),
}));

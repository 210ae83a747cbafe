import { byResultKey } from '#shared/steps/result-key-rules';
import type { StepFacts } from '#shared/steps/step-facts';

export const channelReplyStep: StepFacts = {
  contract: {
    type: 'CHANNEL_REPLY',
    title: 'Channel Reply',
    category: 'notification',
    description: 'Sends reply message back to trigger chat channel.',
    inputs: { message: '{{ results.aiResult }}', provider: 'telegram' },
    requiredInputs: ['message'],
    outputs: [{ key: 'replied', type: 'boolean', description: 'True if reply dispatched' }],
  },
  destructive: true,
  taskStatus: 'EXECUTING',
  comesLater: true,
  draftName: 'Reply to Chat',
  spellings: ['CHANNELREPLY', 'REPLY', 'CHATREPLY'],
  namesItsResult: true,
  resultKeys: byResultKey('replied'),
  forModels: {
    does: 'reply to a Telegram or chat trigger',
    inputs: {
      message: '{{ results.replyBody }}',
      attachments: '',
      chatId: '',
      provider: 'telegram',
    },
  },
};

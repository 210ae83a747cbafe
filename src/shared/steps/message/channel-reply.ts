/*
 * Describes the step that answers in a chat, by default the one whose message started the run.
 * Chat, service and trigger id are grouped in a section of their own, since they matter when there
 * is no such message to answer. The step counts as destructive because a message that has been
 * sent goes out to other people.
 */
import { attachmentsField } from '#shared/steps/message/attachments-field';
import { byResultKey } from '#shared/steps/result-key-rules';
import type { StepFacts } from '#shared/steps/step-facts';

/**
 * With validate set to null, no input rule is run from here, so a blank message is not reported by
 * this entry even though the contract lists it as required. There is no outputKey input; the
 * result is declared through byResultKey as 'replied', and later steps refer to it by that name
 * unless the step names its result.
 */
export const facts: StepFacts = {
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
  capability: 'send channel replies',
  validate: null,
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
  editor: {
    group: 'communication',
    description: 'Answers in the chat whose message started the run.',
    icon: 'message',
    alsoFoundAs: 'answer, respond, telegram, whatsapp, slack',
    retryCount: null,
    inputs: [
      {
        key: 'message',
        label: 'Answer',
        kind: 'textarea',
        placeholder: 'Thank you, we are looking into it.',
      },
      attachmentsField,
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
};

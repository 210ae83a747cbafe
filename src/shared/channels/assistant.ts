import { MINUTE, answers, commandGroup, eventGroup, notYet } from '#shared/commands/declare';
import type { Attachment } from '#shared/records/attachment';

export const events = eventGroup({
  /** Sent for each token that an assistant chat call streams; it carries nothing. */
  assistantStreamProgress: notYet(),
});

/** The assistant chat and its sessions. */
export const commands = commandGroup('assistant', {
  chat: {
    needs: 'model',
    timeLimit: 4 * MINUTE,
    keptAliveBy: events.assistantStreamProgress,
    callsPerMinute: 60,
  },
  history: {},
  clearHistory: {},
  sessionsList: { channel: 'assistant:sessions:list' },
  sessionCreate: { channel: 'assistant:session:create' },
  sessionUpdate: { channel: 'assistant:session:update' },
  sessionDelete: { channel: 'assistant:session:delete' },
  sessionMessages: { channel: 'assistant:session:messages' },
  sessionAppend: { channel: 'assistant:session:append' },
  captureScreen: {},
  cancel: {},
});

export const contracts = () => ({
  chat: notYet('The assistant'),
  history: notYet('The assistant'),
  clearHistory: notYet('The assistant'),
  sessionsList: notYet('The assistant'),
  sessionCreate: notYet('The assistant'),
  sessionUpdate: notYet('The assistant'),
  sessionDelete: notYet('The assistant'),
  sessionMessages: notYet('The assistant'),
  sessionAppend: notYet('The assistant'),
  /** A picture of the primary screen. */
  captureScreen: answers<Attachment>(),
  cancel: notYet('The assistant'),
});

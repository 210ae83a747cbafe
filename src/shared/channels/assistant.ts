import {
  MINUTE,
  answers,
  carries,
  commandGroup,
  eventGroup,
  takes,
} from '#shared/commands/declare';
import { approvalModeSchema } from '#shared/commands/inputs/agent-policy';
import { attachmentSchema } from '#shared/commands/inputs/attachment';
import { mentionRefsSchema } from '#shared/commands/inputs/mention-refs';
import { idSchema } from '#shared/commands/inputs/record-id';
import { z } from '#shared/commands/schema-language';
import type {
  AssistantMessage,
  AssistantReply,
  AssistantSession,
  AssistantSessionPage,
  AssistantTurn,
} from '#shared/records/assistant';
import type { Attachment } from '#shared/records/attachment';

export const events = eventGroup({
  /** Sent every few seconds while an answer is on its way, also while it waits for the user. */
  assistantStreamProgress: carries<undefined>(),
  /**
   * A message came into a conversation, or its text changed: a question, its answer, or the result
   * of a run that was started there.
   */
  assistantMessageStored: carries<AssistantMessage>(),
  /** A conversation is gone, with its messages. */
  assistantSessionDeleted: carries<{ readonly id: string }>(),
});

/** The assistant chat and its sessions. */
export const commands = commandGroup('assistant', {
  chat: {
    needs: 'model',
    timeLimit: 4 * MINUTE,
    keptAliveBy: events.assistantStreamProgress,
    callsPerMinute: 60,
  },
  turns: {},
  rejoin: { timeLimit: 4 * MINUTE, keptAliveBy: events.assistantStreamProgress },
  history: {},
  clearHistory: {},
  sessionsList: { channel: 'assistant:sessions:list' },
  sessionCreate: { channel: 'assistant:session:create' },
  sessionUpdate: { channel: 'assistant:session:update' },
  sessionDelete: { channel: 'assistant:session:delete' },
  sessionMessages: { channel: 'assistant:session:messages' },
  sessionAppend: { channel: 'assistant:session:append' },
  messageUpdate: { channel: 'assistant:message:update' },
  captureScreen: {},
  cancel: {},
});

const operationId = () => z.string().min(1).max(160);
const contentSchema = () => z.string().min(1).max(200_000);

/** The item that the user attached to a conversation. */
const contextSchema = () =>
  z.object({
    contextKind: z.enum(['rag', 'workflow', 'app']).nullish(),
    contextId: z.string().max(160).nullish(),
  });

interface Done {
  readonly ok: true;
}

export const contracts = () => ({
  /**
   * Answers a message. The text arrives as agent activity meanwhile, and requests of the agent come
   * with the same scope: the operation's id. The work goes on when the window is gone.
   */
  chat: takes(() =>
    z.object({
      /** The one last changed, unless it is given. */
      sessionId: z.string().nullish(),
      message: z.string().default(''),
      /** Counts only for a conversation without messages of its own. */
      history: z
        .array(z.object({ role: z.enum(['user', 'assistant']), content: z.string() }))
        .optional(),
      providerId: z.string().nullish(),
      model: z.string().nullish(),
      attachments: z.array(attachmentSchema()).optional(),
      /** What the message names with "@". The model learns what it is. */
      mentions: mentionRefsSchema().optional(),
      projectPath: z.string().nullish(),
      knowledgeDocumentId: z.string().nullish(),
      knowledgeDocumentIds: z.array(z.string().min(1).max(200)).max(100_000).optional(),
      operationId: operationId().nullish(),
      approvalMode: approvalModeSchema().nullish(),
    }),
  ).answers<AssistantReply>(),
  /** The answers that are on their way. */
  turns: answers<readonly AssistantTurn[]>(),
  /** Waits for an answer as if this window had asked. Null stands for one that has ended. */
  rejoin: takes(() => z.object({ operationId: operationId() })).answers<AssistantReply | null>(),
  /** The messages of the conversation last changed. */
  history: answers<readonly AssistantMessage[]>(),
  /** Empties a conversation; without an id, deletes all of them. */
  clearHistory: takes(() => z.object({ sessionId: z.string().nullish() })).answers<Done>(),
  sessionsList: takes(() =>
    z.object({
      limit: z.int().min(1).max(100).default(10),
      offset: z.int().min(0).max(1_000_000).default(0),
    }),
  ).answers<AssistantSessionPage>(),
  sessionCreate: takes(() =>
    contextSchema().extend({
      title: z.string().optional(),
      projectPath: z.string().nullish(),
    }),
  ).answers<AssistantSession>(),
  /** Changes what it is given. Null stands for a conversation that is gone. */
  sessionUpdate: takes(() =>
    contextSchema().extend({
      id: z.string(),
      title: z.string().optional(),
      isPinned: z.boolean().optional(),
      projectPath: z.string().nullish(),
    }),
  ).answers<AssistantSession | null>(),
  sessionDelete: takes(idSchema).answers<Done>(),
  /** Oldest first. */
  sessionMessages: takes(() => z.object({ sessionId: z.string() })).answers<
    readonly AssistantMessage[]
  >(),
  /**
   * Stores what a run was asked. The run's result follows by itself. A title is used only until the
   * conversation has another.
   */
  sessionAppend: takes(() =>
    z.object({
      sessionId: z.string().nullish(),
      role: z.enum(['user', 'assistant']),
      content: contentSchema(),
      taskId: z.string().max(160).nullish(),
      title: z.string().max(200).optional(),
    }),
  ).answers<{ readonly sessionId: string; readonly message: AssistantMessage }>(),
  /** Keeps what the user made of a message. Null stands for a message that is gone. */
  messageUpdate: takes(() =>
    z.object({ id: z.string().min(1), content: contentSchema() }),
  ).answers<AssistantMessage | null>(),
  /** A picture of the primary screen. */
  captureScreen: answers<Attachment>(),
  /** Tells whether an answer was on its way. */
  cancel: takes(() => z.object({ operationId: operationId() })).answers<{
    readonly cancelled: boolean;
  }>(),
});

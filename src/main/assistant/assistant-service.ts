import type { ApprovalMode } from '#shared/agent/policy';
import type { AiChatMessage } from '#shared/ai/chat';
import type { ResolvedProvider } from '#shared/ai/resolved-provider';
import { IPC_EVENTS } from '#shared/channels';
import type { AssistantGrounding, AssistantReply } from '#shared/records/assistant';
import type { Attachment } from '#shared/records/attachment';
import type { MentionRef } from '#shared/records/mention';

import { agentActivity } from '../agents/activity/agent-activity';
import { recordAudit } from '../audit/audit';
import { eventBus } from '../core/event-bus';
import { assistantRepo } from '../database/repos/assistant-repo';
import { knowledgeService } from '../knowledge/knowledge-service';
import { getAgenticPolicyForProvider } from '../policy/stored-policies';
import { createAiGateway } from '../providers/gateway/ai-gateway';
import { RateLimitError, formatWait } from '../providers/gateway/rate-limit';
import { preparePromptAttachment } from '../tasks/attachments/extract-text';
import { showAnswer } from './answer-stream';
import { AssistantCancelledError } from './cancelled-error';
import { resolveConnectorCalls } from './connector-calls';
import { availableAssistantTools } from './connector-tools';
import { openConversation, storeMessage } from './conversation-log';
import { type HistoryMessage, boundedHistory, earlierMessages } from './history';
import { instructionsFor } from './instructions';
import { type KnowledgeScope, formatVerbatimPassages, knowledgeScope } from './knowledge-scope';
import { chatProviders, seeingProviders } from './turn-providers';
import { buildUserMessage } from './user-message';

/** Windows give up on a message that shows no sign of life. */
const SIGN_OF_LIFE_MS = 3000;

export interface AssistantQuestion {
  /** The conversation; else the one last changed. */
  readonly sessionId?: string | null | undefined;
  readonly message: string;
  /** Counts only for a conversation without messages of its own. */
  readonly history?: readonly HistoryMessage[] | undefined;
  readonly providerId?: string | null | undefined;
  readonly model?: string | null | undefined;
  readonly attachments?: readonly Attachment[] | undefined;
  readonly mentions?: readonly MentionRef[] | undefined;
  readonly projectPath?: string | null | undefined;
  readonly knowledgeDocumentId?: string | null | undefined;
  readonly knowledgeDocumentIds?: readonly string[] | undefined;
  /** By it the answer is watched and stopped. */
  readonly operationId?: string | null | undefined;
  readonly approvalMode?: ApprovalMode | null | undefined;
}

/** An answer on its way. */
interface Turn {
  readonly sessionId: string;
  readonly operationId: string | null | undefined;
  readonly stop: AbortController;
  /** The tools that may have changed data for it. */
  readonly written: string[];
}

const turns = new Set<Turn>();

/** The chat in which users ask anything. */
export const assistantService = {
  /**
   * Answers a message and stores both. The answer belongs to its conversation: it comes even when the
   * window that asked is gone.
   */
  async chat(question: AssistantQuestion): Promise<AssistantReply> {
    const message = question.message.trim();
    const { attachments = [], operationId } = question;
    if (!message && attachments.length === 0) throw new Error('Type a message or attach a file.');
    const { id: sessionId } = openConversation(question.sessionId);
    const turn: Turn = { sessionId, operationId, stop: new AbortController(), written: [] };
    turns.add(turn);
    const tellAlive = () => eventBus.publish(IPC_EVENTS.assistantStreamProgress, undefined);
    const signs = setInterval(tellAlive, SIGN_OF_LIFE_MS).unref();
    try {
      return await answer(turn, { ...question, message });
    } catch (error) {
      noteWritten(turn);
      if (turn.stop.signal.aborted) throw new AssistantCancelledError();
      throw error instanceof RateLimitError ? allLimited(error) : error;
    } finally {
      clearInterval(signs);
      turns.delete(turn);
    }
  },

  /** Nobody waits for the answers of a conversation that is deleted or emptied. */
  stopConversation(sessionId: string | undefined): void {
    for (const turn of turns) {
      if (sessionId === undefined || turn.sessionId === sessionId) turn.stop.abort();
    }
  },

  /** Ends all answers. Their questions stay. */
  stop: (): void => assistantService.stopConversation(undefined),
};

/** Tells whether an answer was on its way. */
export function cancelAssistantRequest(operationId: string): boolean {
  const running = [...turns].filter((turn) => turn.operationId === operationId);
  for (const { stop } of running) stop.abort();
  return running.length > 0;
}

async function answer(turn: Turn, question: AssistantQuestion): Promise<AssistantReply> {
  const { sessionId } = turn;
  const { attachments = [] } = question;
  const chain = chatProviders(question.providerId, question.model);
  const knowledge = knowledgeScope(question);
  const session = openConversation(sessionId);
  const earlier = earlierMessages(session, knowledge?.key ?? null, question.history);
  const message = question.message || 'Please review the attached file(s).';
  // It stays, whatever becomes of the answer.
  storeMessage(sessionId, 'user', message);
  assistantRepo.updateSession(sessionId, { knowledgeDocumentId: knowledge?.key ?? null });

  const reply =
    knowledge?.verbatim && attachments.length === 0
      ? await quote(knowledge, message, sessionId)
      : await askModel(
          turn,
          { ...question, message },
          { chain, knowledge, earlier: earlier.messages },
        );
  turn.stop.signal.throwIfAborted();
  storeMessage(openConversation(sessionId).id, 'assistant', reply.text);
  const { staleHistoryDropped } = earlier;
  return { ...reply, sessionId, ...(staleHistoryDropped > 0 && { staleHistoryDropped }) };
}

type Answered = Omit<AssistantReply, 'sessionId'>;

/** The document's own words, without a model. */
async function quote(
  { documents, label, passages }: KnowledgeScope,
  message: string,
  sessionId: string,
): Promise<Answered> {
  const ids = documents.map(({ id }) => id);
  const { hits, matched, mode } = await knowledgeService.retrieveGrounded(message, passages, ids);
  // The others only fill up what a model would be given.
  const fitting = hits.slice(0, matched);
  recordAudit({
    action: 'Assistant Chat',
    newValue: {
      mode: 'extractive',
      knowledgeDocumentId: ids[0],
      passages: fitting.length,
      sessionId,
    },
  });
  return {
    text: formatVerbatimPassages(label, fitting),
    grounding: {
      documentTitle: label,
      mode: matched > 0 ? mode : 'none',
      blocks: matched,
      matched,
    },
  };
}

interface Preparation {
  readonly chain: readonly ResolvedProvider[];
  readonly knowledge: KnowledgeScope | undefined;
  readonly earlier: readonly HistoryMessage[];
}

async function askModel(
  { sessionId, operationId, stop: { signal }, written }: Turn,
  question: AssistantQuestion,
  { chain, knowledge, earlier }: Preparation,
): Promise<Answered> {
  const { message, mentions, attachments = [] } = question;
  const scopeId = operationId || sessionId;
  const files = await Promise.all(attachments.map(preparePromptAttachment));
  signal.throwIfAborted();
  const hasImages = attachments.some(({ kind, dataBase64 }) => kind === 'image' && dataBase64);
  const seeing = seeingProviders(chain);
  const isBlind = hasImages && seeing.length === 0;
  const providers = hasImages && !isBlind ? seeing : chain;

  const found = knowledge && (await retrieve(knowledge, message));
  const latest = earlier.findLast(({ role }) => role === 'user')?.content ?? '';
  // "And the next one?" is about the tools of the question before.
  const tools = availableAssistantTools(`${latest}\n${message}`);
  const { text: instructions, skillsUsed } = await instructionsFor({
    message,
    projectPath: question.projectPath?.trim() || undefined,
    knowledge,
    passages: found?.context ?? '',
    isBlind,
    tools,
  });
  signal.throwIfAborted();
  const messages: AiChatMessage[] = [
    { role: 'system', content: instructions },
    ...boundedHistory(earlier),
    {
      role: 'user',
      content: buildUserMessage({ message, files, seesImages: !isBlind, mentions }),
    },
  ];
  recordAudit({
    action: 'Assistant Chat',
    newValue: {
      providerId: question.providerId ?? null,
      attachments: attachments.length,
      sessionId,
    },
  });

  const gateway = createAiGateway(providers, { signal, rateLimitMode: 'pause' });
  const ask = async (conversation: readonly AiChatMessage[], images?: readonly Attachment[]) => {
    const onProgress = showAnswer(scopeId, tools.length > 0);
    const reply = await gateway.chat(conversation, images, onProgress);
    // What comes after the answer is for nobody.
    agentActivity.flush(scopeId);
    return reply.trim();
  };
  const reply = await resolveConnectorCalls(await ask(messages, attachments), {
    messages,
    tools,
    approvalMode:
      question.approvalMode ?? getAgenticPolicyForProvider(providers[0]?.id).approvalMode,
    signal,
    scopeId,
    ask,
    onWrite: (toolName) => void written.push(toolName),
  });
  return {
    text: reply || 'I could not generate a response.',
    ...(found && { grounding: found.grounding }),
    ...(skillsUsed.length > 0 && { skillsUsed }),
  };
}

async function retrieve({ documents, label, passages }: KnowledgeScope, message: string) {
  const ids = documents.map(({ id }) => id);
  const found = await knowledgeService.groundedContextFor(message, passages, ids);
  const { context, mode, blocks, matched } = found;
  const grounding: AssistantGrounding = { documentTitle: label, mode, blocks, matched };
  return { context, grounding };
}

/** Who asks again has to know what is done already, and so has the model. */
function noteWritten({ sessionId, written }: Turn): void {
  if (written.length === 0 || !assistantRepo.getSession(sessionId)) return;
  const names = [...new Set(written)].map((name) => `"${name}"`).join(', ');
  storeMessage(
    sessionId,
    'assistant',
    `_No answer followed, but ${names} had been called already. Check what it changed before you ask again._`,
  );
}

const allLimited = ({ retryAfterMs }: RateLimitError): Error =>
  new Error(
    `All AI providers are currently rate-limited. Please try again in about ${formatWait(retryAfterMs)}.`,
  );

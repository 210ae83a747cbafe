import { unlessAborted } from '#node/within-time';
import { IPC_EVENTS } from '#shared/channels';
import type { AssistantMessage, AssistantReply, AssistantTurn } from '#shared/records/assistant';

import { recordAudit } from '../audit/audit';
import { eventBus } from '../core/event-bus';
import { assistantRepo } from '../database/repos/assistant-repo';
import { knowledgeService } from '../knowledge/knowledge-service';
import { RateLimitError, formatWait } from '../providers/gateway/rate-limit';
import { type Answered, type AssistantQuestion, askModel } from './ask-model';
import { AssistantCancelledError } from './cancelled-error';
import { openConversation, storeMessage } from './conversation-log';
import { earlierMessages } from './history';
import { type KnowledgeScope, formatVerbatimPassages, knowledgeScope } from './knowledge-scope';
import { chatProviders } from './turn-providers';

/** Windows give up on a message that shows no sign of life. */
const SIGN_OF_LIFE_MS = 3000;

/** An answer on its way. */
interface Turn {
  readonly sessionId: string;
  readonly operationId: string | null | undefined;
  readonly stop: AbortController;
  /** The tools that may have changed data for it. */
  readonly written: string[];
  /** As it was stored. */
  question?: AssistantMessage;
  reply?: Promise<AssistantReply>;
}

const turns = new Set<Turn>();

const isAnswering = (id: string): boolean =>
  [...turns].some(({ sessionId, stop }) => sessionId === id && !stop.signal.aborted);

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
    if (isAnswering(sessionId)) {
      throw new Error('This chat is still answering. Wait for the answer, or stop it first.');
    }
    const turn: Turn = { sessionId, operationId, stop: new AbortController(), written: [] };
    turns.add(turn);
    turn.reply = conduct(turn, { ...question, message });
    return await turn.reply;
  },

  /** What a window has to know that was not there when these answers were asked for. */
  turns: (): AssistantTurn[] =>
    [...turns].flatMap(({ operationId, question }) =>
      operationId && question ? [{ operationId, question }] : [],
    ),

  /** Ends as the answer does, or at once when there is none on its way. */
  async rejoin(operationId: string): Promise<AssistantReply | null> {
    const turn = [...turns].find((each) => each.operationId === operationId);
    return (await turn?.reply) ?? null;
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

/** Has the question answered, and tells the windows meanwhile that it is being worked on. */
async function conduct(turn: Turn, question: AssistantQuestion): Promise<AssistantReply> {
  const tellAlive = () => eventBus.publish(IPC_EVENTS.assistantStreamProgress, undefined);
  const signs = setInterval(tellAlive, SIGN_OF_LIFE_MS).unref();
  try {
    // Files that are still being read keep nobody waiting.
    return await unlessAborted(answer(turn, question), turn.stop.signal);
  } catch (error) {
    noteWritten(turn);
    if (turn.stop.signal.aborted) throw new AssistantCancelledError();
    throw error instanceof RateLimitError ? allLimited(error) : error;
  } finally {
    clearInterval(signs);
    turns.delete(turn);
  }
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
  turn.question = storeMessage(sessionId, 'user', message);
  assistantRepo.updateSession(sessionId, { knowledgeDocumentId: knowledge?.key ?? null });

  const reply =
    knowledge?.verbatim && attachments.length === 0
      ? await quote(knowledge, message, sessionId)
      : await askModel(
          { ...question, message },
          {
            chain,
            knowledge,
            earlier: earlier.messages,
            scopeId: turn.operationId || sessionId,
            sessionId,
            questionId: turn.question.id,
            signal: turn.stop.signal,
            onWrite: (toolName) => void turn.written.push(toolName),
          },
        );
  turn.stop.signal.throwIfAborted();
  storeMessage(openConversation(sessionId).id, 'assistant', reply.text);
  const { staleHistoryDropped } = earlier;
  return { ...reply, sessionId, ...(staleHistoryDropped > 0 && { staleHistoryDropped }) };
}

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

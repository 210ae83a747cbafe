/*
 * Puts a question to a model and returns the finished reply. askModel reads the attachments, picks
 * the providers, gathers knowledge, instructions and history, and builds one conversation from
 * them. Its inner `ask` sends a conversation, shows the answer as it arrives and goes through
 * shorterIfNeeded, which sends less when a model finds it too long. resolveConnectorCalls gets the
 * first reply together with `ask`, so that it can ask again after a tool has run.
 */
import type { ApprovalMode } from '#shared/agent/policy';
import type { AiChatMessage } from '#shared/ai/chat';
import { isRequestTooLong } from '#shared/ai/failure-class';
import { isLocalRuntime } from '#shared/ai/provider-defaults';
import type { ResolvedProvider } from '#shared/ai/resolved-provider';
import { messageOf } from '#shared/errors';
import type { AssistantGrounding, AssistantReply } from '#shared/records/assistant';
import type { Attachment } from '#shared/records/attachment';
import type { MentionRef } from '#shared/records/mention';
import { startOf } from '#shared/text/start-of';

import { agentActivity } from '../agents/activity/agent-activity';
import { recordAudit } from '../audit/audit';
import { assistantRepo } from '../database/repos/assistant-repo';
import { knowledgeService } from '../knowledge/knowledge-service';
import { getAgenticPolicyForProvider } from '../policy/stored-policies';
import { createAiGateway } from '../providers/gateway/ai-gateway';
import { estimateTokens, fitChatMessagesToTokenBudget } from '../providers/gateway/token-budget';
import { preparePromptAttachment } from '../tasks/attachments/extract-text';
import { showAnswer } from './answer-stream';
import { resolveConnectorCalls } from './connector-calls';
import { availableAssistantTools } from './connector-tools';
import { type HistoryMessage, boundedHistory, withAnswers } from './history';
import { instructionsFor } from './instructions';
import type { KnowledgeScope } from './knowledge-scope';
import { seeingProviders } from './turn-providers';
import { buildUserMessage, describeFiles } from './user-message';

/**
 * At most five earlier questions count, each cut to 2000 characters. The new message is added to
 * them uncut.
 */
const MAX_QUESTIONS = 5;
const MAX_QUESTION_CHARS = 2000;

/** What small models can read, for those of which nobody knows how small they are. */
const SHORTER_TOKENS = [24_000, 6000];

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

export type Answered = Omit<AssistantReply, 'sessionId'>;

interface Circumstances {
  readonly sessionId: string;
  /** The stored message. */
  readonly questionId: string;
  readonly chain: readonly ResolvedProvider[];
  readonly knowledge: KnowledgeScope | undefined;
  readonly earlier: readonly HistoryMessage[];
  /** Where the answer is shown while it comes, and what approvals are asked for. */
  readonly scopeId: string;
  readonly signal: AbortSignal;
  /** Hears of each call of a tool that may change data, before it is made. */
  onWrite(toolName: string): void;
}

/** Has a model answer, with all that it should know and may use. */
export async function askModel(
  question: AssistantQuestion,
  { sessionId, questionId, chain, knowledge, earlier, scopeId, signal, onWrite }: Circumstances,
): Promise<Answered> {
  const { message, mentions, attachments = [] } = question;
  // All files are read at once, and one that fails to be read fails the question.
  const files = await Promise.all(attachments.map(preparePromptAttachment));
  // Reading files, knowledge and instructions is not given the signal, so a stop in the meantime
  // takes effect at this check or at the one after the instructions.
  signal.throwIfAborted();
  // An image without data does not count. With images only the providers that can see are asked.
  // If there are none, the whole chain stays and `isBlind` passes that on to the instructions and
  // the description of the files.
  const hasImages = attachments.some(({ kind, dataBase64 }) => kind === 'image' && dataBase64);
  const seeing = seeingProviders(chain);
  const isBlind = hasImages && seeing.length === 0;
  const providers = hasImages && !isBlind ? seeing : chain;

  const questions = [...questionsIn(earlier), message];
  // "And in the other city?" is about what the question before was about.
  const found = knowledge && (await retrieve(knowledge, questions.slice(-2).join('\n')));
  const tools = availableAssistantTools(questions);
  const { text: instructions, skillsUsed } = await instructionsFor({
    message,
    questions: questions.slice(-2),
    projectPath: question.projectPath?.trim() || undefined,
    knowledge,
    passages: found?.context ?? '',
    isBlind,
    tools,
  });
  signal.throwIfAborted();
  // The messages are written once for the whole chain, so one local runtime in it is enough.
  const isLocal = providers.some(isLocalRuntime);
  const told = describeFiles(files, { seesImages: !isBlind, isLocal });
  // Stored before the model is asked, with the question and not with the answer. A later question
  // finds the text again under `files` of the earlier messages.
  if (told) assistantRepo.addFiles(questionId, told);
  const earlierFiles = earlier.flatMap((each) => each.files ?? []);
  const messages: AiChatMessage[] = [
    { role: 'system', content: instructions },
    ...withAnswers(boundedHistory(earlier)),
    {
      role: 'user',
      content: buildUserMessage({ message, files: told, earlierFiles, isLocal, mentions }),
    },
  ];
  // Holds ids and a count, but not the words of the question.
  recordAudit({
    action: 'Assistant Chat',
    newValue: {
      providerId: question.providerId ?? null,
      attachments: attachments.length,
      sessionId,
    },
  });

  const onDelay = (reason: string) => agentActivity.emit(scopeId, { type: 'delay', reason });
  const gateway = createAiGateway(providers, { signal, rateLimitMode: 'pause', onDelay });
  const ask = async (conversation: readonly AiChatMessage[], images?: readonly Attachment[]) => {
    // Made anew for each request because it gathers the text it has shown. With a shared one, a
    // tool call would run into the answer that follows it. The shorter attempts of one request do
    // share it.
    const onProgress = showAnswer(scopeId, tools.length > 0);
    const send = (sent: readonly AiChatMessage[]) => gateway.chat(sent, images, onProgress);
    const reply = await shorterIfNeeded(conversation, send);
    // What comes after the answer is for nobody.
    agentActivity.flush(scopeId);
    return reply.trim();
  };
  // The first request is made right here, and its reply may be an answer or a call. The approval
  // mode of the question goes before the policy of the first provider.
  const reply = await resolveConnectorCalls(await ask(messages, attachments), {
    messages,
    questions,
    tools,
    approvalMode:
      question.approvalMode ?? getAgenticPolicyForProvider(providers[0]?.id).approvalMode,
    signal,
    scopeId,
    ask,
    onWrite,
  });
  // A reply that is empty after trimming gets a sentence in its place. Grounding and skills are
  // left out when there are none.
  return {
    text: reply || 'I could not generate a response.',
    ...(found && { grounding: found.grounding }),
    ...(skillsUsed.length > 0 && { skillsUsed }),
  };
}

/** Asks again with less, if the model cannot read so much at once. */
async function shorterIfNeeded(
  messages: readonly AiChatMessage[],
  send: (messages: readonly AiChatMessage[]) => Promise<string>,
): Promise<string> {
  // The estimate decides how many attempts there are. At 30,000 tokens both limits are lower, so
  // the messages go out whole, then cut to 24,000, then to 6000. At 10,000 only the cut to 6000
  // remains, and at 5000 there is a single attempt.
  const all = estimateTokens(messages);
  let sent = messages;
  for (const tokens of SHORTER_TOKENS.filter((each) => each < all)) {
    try {
      return await send(sent);
    } catch (error) {
      // Any other failure ends the attempts, since fewer words would not change it.
      if (!isRequestTooLong(messageOf(error))) throw error;
    }
    // Cut from the full messages and not from the last attempt, so that one cut does not build on
    // another.
    sent = fitChatMessagesToTokenBudget(messages, tokens);
  }
  // The last attempt stands outside the loop: if this is too long as well, the caller gets the
  // error.
  return send(sent);
}

/** The last that the user asked, which "Go on" may be about. */
const questionsIn = (messages: readonly HistoryMessage[]): string[] =>
  messages
    .filter(({ role }) => role === 'user')
    .slice(-MAX_QUESTIONS)
    .map(({ content }) => startOf(content, MAX_QUESTION_CHARS));

async function retrieve({ documents, label, passages }: KnowledgeScope, message: string) {
  const ids = documents.map(({ id }) => id);
  // The ids keep the search within the chosen documents.
  const found = await knowledgeService.groundedContextFor(message, passages, ids);
  const { context, mode, blocks, matched } = found;
  // The label stands for the whole choice, so with several documents it is not the title of one.
  const grounding: AssistantGrounding = { documentTitle: label, mode, blocks, matched };
  return { context, grounding };
}

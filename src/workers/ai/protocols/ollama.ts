/*
 * Speaks Ollama's native API for chat, for the model list and for embeddings. Every chat request
 * states a context size, estimated from the length of the texts and the room for the reply.
 * `standardProtocol` supplies the control flow: it posts these requests, gathers the events and
 * asks again when an answer was cut.
 */
import { AGENT_ACTION_JSON_SCHEMA } from '#shared/agent/actions';
import type { AiChatMessage } from '#shared/ai/chat';
import type { ResolvedProvider } from '#shared/ai/resolved-provider';

import { readByPath } from '#shared/ai/custom-protocol';
import { listAt, textAt, tokensAt } from '../answer-values';
import { readJson } from '../answers';
import { ANSWER_TOKENS, QUESTION_MESSAGES, type ModelRules } from '../connection-test/model-rules';
import { partsOf } from '../images';
import { joinUrl, post, withoutSlash } from '../transport';
import { oneVectorEach } from '../vectors';
import type { EmbeddingReply, EmbeddingRequest } from './protocol';
import { standardProtocol, type AnswerEnd, type ChatRules } from './standard-protocol';

/**
 * Keeps the model in memory for half an hour after a request, so that the next one need not wait
 * for it to load.
 */
const KEEP_ALIVE = '30m';

/** The sizes of context that the runtime is asked for, so that it seldom loads a model anew. */
const CONTEXT_BUCKETS = [4096, 8192, 16_384, 32_768] as const;
const LARGEST_CONTEXT = 32_768;
const REPLY_TOKENS = 2048;
const CHARS_PER_TOKEN = 4;

const chat: ChatRules = {
  // More room shows only in `num_ctx`. If the first request already had the largest context, the
  // second body is identical, and `askForMore` gives up without sending it.
  request: ({ provider, model, messages, onChunk, jsonMode, jsonSchema }, room) => ({
    url: joinUrl(provider.baseUrl, provider.chatPath, '/api/chat'),
    body: {
      model,
      messages: messages.map(toOllamaMessage),
      stream: Boolean(onChunk),
      keep_alive: KEEP_ALIVE,
      options: { num_ctx: contextFor(messages, room), ...(jsonMode && { temperature: 0 }) },
      ...(jsonMode && { format: jsonSchema ?? AGENT_ACTION_JSON_SCHEMA }),
    },
  }),
  moreRoom: LARGEST_CONTEXT,
  readReply: (reply) => ({
    text: textAt(reply, 'message.content'),
    usage: usageOf(reply),
    end: endOf(reply),
  }),
  stream: 'ndjson',
  // Events without counts leave `usage` out, since nulls would overwrite counts taken from another
  // event.
  readEvent: (event) => {
    const usage = usageOf(event);
    const counted = usage.inputTokens !== null || usage.outputTokens !== null;
    const text = textAt(event, 'message.content');
    return { text, ...(counted && { usage }), end: endOf(event) };
  },
};

/**
 * The reason comes first, because an answer cut at its limit is also `done` and would otherwise
 * pass for complete.
 */
function endOf(reply: unknown): AnswerEnd | undefined {
  if (textAt(reply, 'done_reason') === 'length') return 'limit';
  return readByPath(reply, 'done') === true ? 'complete' : undefined;
}

function usageOf(reply: unknown) {
  return {
    inputTokens: tokensAt(reply, 'prompt_eval_count'),
    outputTokens: tokensAt(reply, 'eval_count'),
  };
}

/**
 * Content is one string here, and images travel beside it as bare base64:
 * `data:image/png;base64,AAAA` gives `AAAA`. An address without a comma yields nothing and is
 * dropped.
 */
function toOllamaMessage(message: AiChatMessage) {
  const parts = partsOf(message);
  return {
    role: message.role,
    content: parts.flatMap((part) => (part.type === 'text' ? part.text : [])).join('\n\n'),
    images: parts.flatMap((part) =>
      part.type === 'image_url' ? (part.image_url.url.split(',', 2)[1] ?? []) : [],
    ),
  };
}

/**
 * Texts of 12,000 characters need 3000 + 2048 = 5048 tokens, so 8192 is asked for. Images count as
 * nothing, and a need beyond the last bucket still gets 32,768.
 */
function contextFor(messages: readonly AiChatMessage[], room = REPLY_TOKENS): number {
  const texts = messages.flatMap(partsOf).map((part) => (part.type === 'text' ? part.text : ''));
  const chars = texts.reduce((sum, text) => sum + text.length, 0);
  const needed = Math.ceil(chars / CHARS_PER_TOKEN) + room;
  return CONTEXT_BUCKETS.find((size) => size >= needed) ?? LARGEST_CONTEXT;
}

const models: ModelRules = {
  list: ({ baseUrl, modelsPath }) => ({ url: joinUrl(baseUrl, modelsPath, '/api/tags') }),
  readList: (list) => listAt(list, 'models').map((model) => textAt(model, 'name')),
  withoutList: 'chosen-model',
  // A name passes unless it hints at another purpose, so unfamiliar names count as chat models.
  isChatModel: (name) =>
    !/embed|bge|e5-|rerank|clip|whisper|audio|tts|speech|transcrib|vision-only/.test(name),
  question: ({ baseUrl, chatPath }, model) => ({
    url: joinUrl(baseUrl, chatPath, '/api/chat'),
    body: {
      model,
      messages: QUESTION_MESSAGES,
      stream: false,
      options: { temperature: 0, num_predict: ANSWER_TOKENS },
    },
  }),
  noneCallable: 'No callable Ollama chat model found',
};

async function embed(
  provider: ResolvedProvider,
  { model, input, signal }: EmbeddingRequest,
): Promise<EmbeddingReply> {
  // The address is fixed under the base; a custom chat path has no effect on embeddings.
  const url = `${withoutSlash(provider.baseUrl)}/api/embed`;
  const response = await post(provider, { url, body: { model, input }, signal });
  const reply = await readJson(provider, response);
  return {
    embeddings: oneVectorEach(provider, input, listAt(reply, 'embeddings')),
    usage: { inputTokens: tokensAt(reply, 'prompt_eval_count'), outputTokens: null },
  };
}

export const ollama = standardProtocol({
  localRuntime: 'Ollama',
  holdsToSchema: true,
  chat,
  models,
  embed,
});

/*
 * Speaks the chat completions and embeddings API that many servers share. Since those servers
 * differ in details, the readers accept several shapes of answer, and fields that some refuse are
 * marked as optional. `standardProtocol` posts the requests and feeds replies or stream events to
 * the readers, whose parts it merges into one answer.
 */
import { readByPath } from '#shared/ai/custom-protocol';
import type { ResolvedProvider } from '#shared/ai/resolved-provider';

import { contentAt, listAt, textAt, tokensAt } from '../answer-values';
import { readJson, STREAM_DONE } from '../answers';
import {
  ANSWER_TOKENS,
  pointsOf,
  QUESTION_MESSAGES,
  type ModelRules,
  type Points,
} from '../connection-test/model-rules';
import { joinUrl, post, withoutSlash } from '../transport';
import { oneVectorEach } from '../vectors';
import type { EmbeddingReply, EmbeddingRequest } from './protocol';
import { standardProtocol, type AnswerEnd, type ChatRules } from './standard-protocol';

/**
 * Models that reason first know only a temperature of their own, and another name for the limit.
 * Strict servers refuse options that they do not know, and some streams to unknown customers.
 */
const REFUSABLE = ['temperature', 'stream_options', 'stream'];

/** Why a model stopped, in the words of many servers. All others mean a good end. */
const ENDS = new Map<string, AnswerEnd>([
  ['length', 'limit'],
  ['model_length', 'limit'],
  ['max_tokens', 'limit'],
  ['content_filter', 'refusal'],
  ['error', 'fault'],
]);

/**
 * An unlisted reason such as `stop` or `tool_calls` is a good end, and a missing one is no end
 * yet. A stream that closes without any end is treated as broken by `readAnswer`; a whole reply is
 * not.
 */
const endOf = (reply: unknown): AnswerEnd | undefined => {
  const reason = textAt(reply, 'choices.0.finish_reason');
  return reason ? (ENDS.get(reason) ?? 'complete') : undefined;
};

const chat: ChatRules = {
  // The first request names no limit; `room` comes only when a cut answer is asked for again.
  // `max_tokens` is not optional here, because `askForMore` learns from a complaint how much a
  // model grants: a refusal that names 8192 leads to another try with 8192.
  request: ({ provider, model, messages, onChunk }, room) => ({
    url: joinUrl(provider.baseUrl, provider.chatPath, '/chat/completions'),
    body: {
      model,
      messages,
      temperature: 0.2,
      ...(room && { max_tokens: room }),
      stream: Boolean(onChunk),
      ...(onChunk && { stream_options: { include_usage: true } }),
    },
    optional: REFUSABLE,
  }),
  moreRoom: 32_768,
  // Any refusal text makes `readAnswer` throw, even beside a good finish reason.
  readReply: (reply) => ({
    text: contentAt(reply, 'choices.0.message.content'),
    usage: usageOf(reply),
    end: endOf(reply),
    refusal: textAt(reply, 'choices.0.message.refusal'),
  }),
  stream: 'sse',
  // Some servers send `usage: null` until the last event, and passing that on would overwrite
  // counts with nulls. The closing mark counts as a good end for servers that give no finish
  // reason, but cannot undo an earlier `limit`, since `readAnswer` replaces only a missing or
  // complete end.
  readEvent: (event) => ({
    text: contentAt(event, `${placeOfText(event)}.content`) || textAt(event, 'choices.0.text'),
    ...(readByPath(event, 'usage') != null && { usage: usageOf(event) }),
    end: event === STREAM_DONE ? 'complete' : endOf(event),
    refusal: textAt(event, 'choices.0.delta.refusal'),
  }),
};

/** A server that knows no streams sends a whole message. Others repeat it beside each piece. */
const placeOfText = (event: unknown): string =>
  readByPath(event, 'choices.0.delta') ? 'choices.0.delta' : 'choices.0.message';

function usageOf(reply: unknown) {
  return {
    inputTokens: tokensAt(reply, 'usage.prompt_tokens'),
    outputTokens: tokensAt(reply, 'usage.completion_tokens'),
  };
}

const POINTS: Points = [
  [120, /latest/],
  [
    80,
    /gpt-4\.1|gpt-4o|o3|o4|llama-3\.3|deepseek-chat|qwen|mistral-large|command-r|claude|sonar|coder/,
  ],
  [25, /70b|120b|large|pro|versatile|reasoning/],
  [10, /mini|small|lite|8b|7b/],
  [-20, /preview|experimental|beta|alpha/],
];

const NOT_CHAT =
  /embed|rerank|moderation|guard|whisper|audio|tts|speech|transcrib|translate|imagen|dall-e|image-generation|stable-diffusion|sdxl|flux|clip|bge/;
const CHAT =
  /gpt|o1|o3|o4|chat|instruct|llama|mistral|mixtral|gemma|qwen|deepseek|claude|command|codestral|devstral|coder|sonar|yi-|phi|nemotron|glm|grok|hermes|magistral|moonshot|kimi|reasoning/;

/** Other protocols list their models in the same way. */
export const listedModels: Pick<ModelRules, 'list' | 'readList'> = {
  list: ({ baseUrl, modelsPath }) => ({ url: joinUrl(baseUrl, modelsPath, '/models') }),
  // Some servers answer with `models` and names instead of `data` and ids; that form is tried only
  // when the first gives nothing.
  readList: (list) => {
    const ids = listAt(list, 'data').map((model) => textAt(model, 'id'));
    return ids.length > 0 ? ids : listAt(list, 'models').map((model) => textAt(model, 'name'));
  },
};

const models: ModelRules = {
  ...listedModels,
  withoutList: 'any-chat',
  // `NOT_CHAT` wins: `gpt-4o-transcribe` matches both patterns and is out. A name that matches
  // neither passes, as `some/nova` does, unless it has a part like the one in `some/image-1`.
  isChatModel: (name) => !NOT_CHAT.test(name) && (CHAT.test(name) || !/[/:]image\b/.test(name)),
  score: (name) => pointsOf(name, POINTS),
  // Here even the limit is optional, as some models refuse `max_tokens` by that name and the
  // question can do without it.
  question: ({ baseUrl, chatPath }, model) => ({
    url: joinUrl(baseUrl, chatPath, '/chat/completions'),
    body: {
      model,
      messages: QUESTION_MESSAGES,
      temperature: 0,
      max_tokens: ANSWER_TOKENS,
      stream: false,
    },
    optional: [...REFUSABLE, 'max_tokens'],
  }),
  noneCallable: 'No callable chat model found',
};

async function embed(
  provider: ResolvedProvider,
  { model, input, signal }: EmbeddingRequest,
): Promise<EmbeddingReply> {
  const url = `${withoutSlash(provider.baseUrl)}/embeddings`;
  // Asks for plain numbers, as the API can also send vectors as base64.
  const body = { model, input, encoding_format: 'float' };
  const reply = await readJson(provider, await post(provider, { url, body, signal }));
  // Vectors must line up with the input, so rows with the indexes 2, 0, 1 are put back as 0, 1, 2.
  // Rows without an index all count as 0 and keep their order, as the sort is stable.
  const position = (row: unknown) => Number(readByPath(row, 'index') ?? 0);
  const rows = listAt(reply, 'data')
    .toSorted((one, other) => position(one) - position(other))
    .map((row) => readByPath(row, 'embedding'));
  // Embedding writes no tokens, so the total can stand in for a missing prompt count.
  const inputTokens =
    tokensAt(reply, 'usage.prompt_tokens') ?? tokensAt(reply, 'usage.total_tokens');
  return {
    embeddings: oneVectorEach(provider, input, rows),
    usage: { inputTokens, outputTokens: null },
  };
}

export const openAiCompatible = standardProtocol({ chat, models, embed });

import { readByPath } from '#shared/ai/custom-protocol';
import type { ResolvedProvider } from '#shared/ai/resolved-provider';

import { isVector, listAt, textAt, tokensAt } from '../answer-values';
import { readJson } from '../answers';
import {
  ANSWER_TOKENS,
  pointsOf,
  QUESTION_MESSAGES,
  type ModelRules,
  type Points,
} from '../connection-test/model-rules';
import { joinUrl, post, withoutSlash } from '../transport';
import type { EmbeddingReply, EmbeddingRequest } from './protocol';
import { standardProtocol, type ChatRules } from './standard-protocol';

/** Models that reason first know only a temperature of their own, and another name for the limit. */
const REFUSABLE = ['temperature', 'max_tokens'];

const chat: ChatRules = {
  request: ({ provider, model, messages, onChunk }) => ({
    url: joinUrl(provider.baseUrl, provider.chatPath, '/chat/completions'),
    body: {
      model,
      messages,
      temperature: 0.2,
      stream: Boolean(onChunk),
      // Servers that do not know it ignore it.
      ...(onChunk && { stream_options: { include_usage: true } }),
    },
    optional: REFUSABLE,
  }),
  readReply: (reply) => ({
    text: textAt(reply, 'choices.0.message.content'),
    usage: usageOf(reply),
  }),
  stream: 'sse',
  readEvent: (event) => ({
    text: textAt(event, 'choices.0.delta.content') || textAt(event, 'choices.0.text'),
    ...(readByPath(event, 'usage') != null && { usage: usageOf(event) }),
  }),
};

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
  readList: (list) => {
    const ids = listAt(list, 'data').map((model) => textAt(model, 'id'));
    return ids.length > 0 ? ids : listAt(list, 'models').map((model) => textAt(model, 'name'));
  },
};

const models: ModelRules = {
  ...listedModels,
  withoutList: 'any-chat',
  isChatModel: (name) => !NOT_CHAT.test(name) && (CHAT.test(name) || !/[/:]image\b/.test(name)),
  score: (name) => pointsOf(name, POINTS),
  question: ({ baseUrl, chatPath }, model) => ({
    url: joinUrl(baseUrl, chatPath, '/chat/completions'),
    body: {
      model,
      messages: QUESTION_MESSAGES,
      temperature: 0,
      max_tokens: ANSWER_TOKENS,
      stream: false,
    },
    optional: REFUSABLE,
  }),
  noneCallable: 'No callable chat model found',
};

async function embed(
  provider: ResolvedProvider,
  { model, input, signal }: EmbeddingRequest,
): Promise<EmbeddingReply> {
  const { providerName, baseUrl } = provider;
  const url = `${withoutSlash(baseUrl)}/embeddings`;
  const body = { model, input, encoding_format: 'float' };
  const reply = await readJson(provider, await post(provider, { url, body, signal }));
  const position = (row: unknown) => Number(readByPath(row, 'index') ?? 0);
  const embeddings = listAt(reply, 'data')
    .toSorted((one, other) => position(one) - position(other))
    .map((row) => readByPath(row, 'embedding'))
    .filter(isVector);
  if (embeddings.length !== input.length) {
    throw new Error(
      `${providerName} returned ${embeddings.length} valid embedding vectors for ${input.length} inputs.`,
    );
  }
  const inputTokens =
    tokensAt(reply, 'usage.prompt_tokens') ?? tokensAt(reply, 'usage.total_tokens');
  return { embeddings, usage: { inputTokens, outputTokens: null } };
}

export const openAiCompatible = standardProtocol({ chat, models, embed });

/*
 * Speaks the Gemini API, both for conversations and for the connection test. The rules in `chat`
 * and `models` only build requests and read answers; `standardProtocol` turns them into a working
 * protocol. A whole reply and a stream event have the same shape, so the same helpers find text,
 * tokens and end in both.
 */
import type { AiContentPart } from '#shared/ai/chat';
import { readByPath } from '#shared/ai/custom-protocol';
import { isLikelyGeminiGenerationModel, normalizeProviderModel } from '#shared/ai/model-names';
import type { ResolvedProvider } from '#shared/ai/resolved-provider';

import { blockTextsAt, listAt, textAt, tokensAt } from '../answer-values';
import {
  ANSWER_TOKENS,
  pointsOf,
  QUESTION,
  type ModelRules,
  type Points,
} from '../connection-test/model-rules';
import { readDataUrl } from '../images';
import { joinUrl, withoutSlash } from '../transport';
import { toTurns } from '../turns';
import { standardProtocol, type AnswerPart, type ChatRules } from './standard-protocol';

/**
 * A dotted path into the body. `withoutFields` can thus drop the temperature alone and keep the
 * rest of `generationConfig`, such as the token limit of the test question.
 */
const REFUSABLE = ['generationConfig.temperature'];

const chat: ChatRules = {
  // Streaming is chosen by the method in the address, not by a field of the body. The rules take
  // no `room` and name no `moreRoom`, so a cut answer is not asked for again.
  request: ({ provider, model, messages, onChunk }) => {
    const { system, turns } = toTurns(messages);
    return {
      url: onChunk
        ? modelUrl(provider, model, 'streamGenerateContent', { alt: 'sse' })
        : modelUrl(provider, model, 'generateContent'),
      body: {
        ...(system && { systemInstruction: { parts: [{ text: system }] } }),
        contents: turns.map(({ role, parts }) => ({
          role: role === 'assistant' ? 'model' : 'user',
          parts: parts.map(toGeminiPart),
        })),
        generationConfig: { temperature: 0.2 },
      },
      optional: REFUSABLE,
    };
  },
  readReply: (reply) => ({
    text: partTexts(reply).join('\n'),
    usage: usageOf(reply),
    ...endOf(reply),
  }),
  stream: 'sse',
  // Pieces are joined with nothing between them, since an event may break off in the middle of a
  // word. Usage is left out when the event has none: its nulls would overwrite earlier counts when
  // `readAnswer` merges the parts.
  readEvent: (event) => ({
    text: partTexts(event).join(''),
    ...(readByPath(event, 'usageMetadata') != null && { usage: usageOf(event) }),
    ...endOf(event),
  }),
};

/** Whatever else than a good end or the limit keeps the model from its answer has a name. */
function endOf(reply: unknown): Pick<AnswerPart, 'end' | 'refusal'> {
  // A blocked prompt may bring no candidate at all, so its reason is looked for first. A finish
  // reason such as SAFETY becomes a refusal with that word as its text.
  const blocked = textAt(reply, 'promptFeedback.blockReason');
  const reason = blocked || textAt(reply, 'candidates.0.finishReason');
  if (!reason || reason === 'FINISH_REASON_UNSPECIFIED') return {};
  if (reason === 'STOP') return { end: 'complete' };
  return reason === 'MAX_TOKENS' ? { end: 'limit' } : { end: 'refusal', refusal: reason };
}

/** The address of one method of a model. */
function modelUrl(
  provider: ResolvedProvider,
  model: string,
  method: 'generateContent' | 'streamGenerateContent',
  query: Readonly<Record<string, string>> = {},
): string {
  // Encoding keeps a slash or a question mark in the name from changing the path.
  const name = encodeURIComponent(normalizeProviderModel('GEMINI', model));
  return address(provider, `/models/${name}:${method}`, query);
}

/** An address with the key in its query, unless the provider has a header for it. */
function address(
  { baseUrl, apiKey, apiKeyHeader }: ResolvedProvider,
  path: string,
  query: Readonly<Record<string, string>> = {},
): string {
  // A streamed call with a key ends in `?alt=sse&key=…`. With neither query nor key there is no
  // question mark.
  const search = new URLSearchParams(query);
  if (apiKey && !apiKeyHeader?.trim()) search.set('key', apiKey);
  return `${withoutSlash(baseUrl)}${path}${search.size > 0 ? `?${search}` : ''}`;
}

function usageOf(reply: unknown) {
  const written = tokensAt(reply, 'usageMetadata.candidatesTokenCount');
  // What the model thinks is billed as what it writes.
  const thought = tokensAt(reply, 'usageMetadata.thoughtsTokenCount');
  // Written 120 and thought 30 give 150, and thought 30 alone gives 30. Only when both are missing
  // is the count null, for unknown.
  return {
    inputTokens: tokensAt(reply, 'usageMetadata.promptTokenCount'),
    outputTokens: written === null && thought === null ? null : (written ?? 0) + (thought ?? 0),
  };
}

const partTexts = (reply: unknown) => blockTextsAt(reply, 'candidates.0.content.parts');

function toGeminiPart(part: AiContentPart) {
  return part.type === 'text'
    ? { text: part.text }
    : { inlineData: readDataUrl(part.image_url.url) };
}

const POINTS: Points = [
  [1000, /latest/],
  [50, /pro|flash/],
  [-10, /lite/],
  [-20, /(?:preview|experimental|exp)\b/],
];

const models: ModelRules = {
  // Joined to an empty base, the path stays relative, so `address` can put the base before it and
  // the key behind it.
  list: (provider) => ({ url: address(provider, joinUrl('', provider.modelsPath, '/models')) }),
  readList: (list) =>
    listAt(list, 'models')
      .filter((model) => {
        // A model that lists no methods is kept; only a list without `generateContent` rules it
        // out.
        const methods = listAt(model, 'supportedGenerationMethods');
        return methods.length === 0 || methods.includes('generateContent');
      })
      .map((model) => normalizeProviderModel('GEMINI', textAt(model, 'name'))),
  withoutList: 'fail',
  isChatModel: isLikelyGeminiGenerationModel,
  score: (name) => {
    // `gemini-2.5-flash` starts with 2 * 100 + 5 * 10 = 250, and a name without a version with 0.
    // The 1000 for `latest` exceeds even a version 9.9, which makes 990.
    const [, major = 0, minor = 0] = /gemini-(\d+)(?:\.(\d+))?/.exec(name) ?? [];
    return Number(major) * 100 + Number(minor) * 10 + pointsOf(name, POINTS);
  },
  question: (provider, model) => ({
    url: modelUrl(provider, model, 'generateContent'),
    body: {
      contents: [{ role: 'user', parts: [{ text: QUESTION }] }],
      generationConfig: { temperature: 0, maxOutputTokens: ANSWER_TOKENS },
    },
    optional: REFUSABLE,
  }),
  noneCallable: 'No callable Gemini model found',
};

export const gemini = standardProtocol({ chat, models });

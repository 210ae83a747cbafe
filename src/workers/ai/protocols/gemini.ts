import type { AiChatMessage } from '#shared/ai/chat';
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
import { partsOf, readDataUrl } from '../images';
import { joinUrl, withoutSlash } from '../transport';
import { standardProtocol, type ChatRules } from './standard-protocol';

const chat: ChatRules = {
  request: ({ provider, model, messages, onChunk }) => {
    const system = messages.find(({ role }) => role === 'system');
    return {
      url: onChunk
        ? modelUrl(provider, model, 'streamGenerateContent', { alt: 'sse' })
        : modelUrl(provider, model, 'generateContent'),
      body: {
        ...(system && { systemInstruction: { parts: toGeminiParts(system) } }),
        contents: messages
          .filter(({ role }) => role !== 'system')
          .map((message) => ({
            role: message.role === 'assistant' ? 'model' : 'user',
            parts: toGeminiParts(message),
          })),
        generationConfig: { temperature: 0.2 },
      },
    };
  },
  readReply: (reply) => ({ text: partTexts(reply).join('\n'), usage: usageOf(reply) }),
  stream: 'sse',
  readEvent: (event) => ({
    text: partTexts(event).join(''),
    ...(readByPath(event, 'usageMetadata') != null && { usage: usageOf(event) }),
  }),
};

/** The address of one method of a model. */
function modelUrl(
  provider: ResolvedProvider,
  model: string,
  method: 'generateContent' | 'streamGenerateContent',
  query: Readonly<Record<string, string>> = {},
): string {
  const name = encodeURIComponent(normalizeProviderModel('GEMINI', model));
  return address(provider, `/models/${name}:${method}`, query);
}

/** An address with the key in its query, unless the provider has a header for it. */
function address(
  { baseUrl, apiKey, apiKeyHeader }: ResolvedProvider,
  path: string,
  query: Readonly<Record<string, string>> = {},
): string {
  const search = new URLSearchParams(query);
  if (apiKey && !apiKeyHeader?.trim()) search.set('key', apiKey);
  return `${withoutSlash(baseUrl)}${path}${search.size > 0 ? `?${search}` : ''}`;
}

function usageOf(reply: unknown) {
  return {
    inputTokens: tokensAt(reply, 'usageMetadata.promptTokenCount'),
    outputTokens: tokensAt(reply, 'usageMetadata.candidatesTokenCount'),
  };
}

const partTexts = (reply: unknown) => blockTextsAt(reply, 'candidates.0.content.parts');

function toGeminiParts(message: AiChatMessage) {
  return partsOf(message).map((part) =>
    part.type === 'text' ? { text: part.text } : { inlineData: readDataUrl(part.image_url.url) },
  );
}

const POINTS: Points = [
  [1000, /latest/],
  [50, /pro|flash/],
  [-10, /lite/],
  [-20, /(?:preview|experimental|exp)\b/],
];

const models: ModelRules = {
  list: (provider) => ({ url: address(provider, joinUrl('', provider.modelsPath, '/models')) }),
  readList: (list) =>
    listAt(list, 'models')
      .filter((model) => {
        const methods = listAt(model, 'supportedGenerationMethods');
        return methods.length === 0 || methods.includes('generateContent');
      })
      .map((model) => normalizeProviderModel('GEMINI', textAt(model, 'name'))),
  withoutList: 'fail',
  isChatModel: isLikelyGeminiGenerationModel,
  score: (name) => {
    const [, major = 0, minor = 0] = /gemini-(\d+)(?:\.(\d+))?/.exec(name) ?? [];
    return Number(major) * 100 + Number(minor) * 10 + pointsOf(name, POINTS);
  },
  question: (provider, model) => ({
    url: modelUrl(provider, model, 'generateContent'),
    body: {
      contents: [{ role: 'user', parts: [{ text: QUESTION }] }],
      generationConfig: { temperature: 0, maxOutputTokens: ANSWER_TOKENS },
    },
  }),
  noneCallable: 'No callable Gemini model found',
};

export const gemini = standardProtocol({ chat, models });

import type { AiChatMessage } from '#shared/ai/chat';
import { readByPath } from '#shared/ai/custom-protocol';
import { normalizeProviderModel } from '#shared/ai/model-names';
import type { ResolvedProvider } from '#shared/ai/resolved-provider';

import { blockTextsAt, tokensAt } from '../answer-values';
import { partsOf, readDataUrl } from '../images';
import { withoutSlash } from '../transport';
import type { ChatProtocol } from './chat-protocol';

export const geminiProtocol: ChatProtocol = {
  request: ({ provider, model, messages, streamed }) => {
    const system = messages.find(({ role }) => role === 'system');
    return {
      url: streamed
        ? geminiModelUrl(provider, model, 'streamGenerateContent', { alt: 'sse' })
        : geminiModelUrl(provider, model, 'generateContent'),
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
export function geminiModelUrl(
  provider: ResolvedProvider,
  model: string,
  method: 'generateContent' | 'streamGenerateContent',
  query: Readonly<Record<string, string>> = {},
): string {
  const name = encodeURIComponent(normalizeProviderModel('GEMINI', model));
  return geminiUrl(provider, `/models/${name}:${method}`, query);
}

/** An address with the key in its query, unless the provider has a header for it. */
export function geminiUrl(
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

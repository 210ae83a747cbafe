import type { AiContentPart } from '#shared/ai/chat';

import { textAt, blockTextsAt, tokensAt } from '../answer-values';
import { partsOf, readDataUrl } from '../images';
import { joinUrl } from '../transport';
import type { ChatProtocol } from './chat-protocol';

export const ANTHROPIC_HEADERS = { 'anthropic-version': '2023-06-01' };

const MAX_TOKENS = 4096;

export const anthropicProtocol: ChatProtocol = {
  request: ({ provider, model, messages, streamed }) => {
    const system = messages.find(({ role }) => role === 'system')?.content;
    return {
      url: joinUrl(provider.baseUrl, provider.chatPath, '/messages'),
      headers: ANTHROPIC_HEADERS,
      body: {
        model,
        max_tokens: MAX_TOKENS,
        temperature: 0.2,
        ...(streamed && { stream: true }),
        ...(typeof system === 'string' && { system }),
        messages: messages
          .filter(({ role }) => role !== 'system')
          .map((message) => ({
            role: message.role,
            content: partsOf(message).map(toContentBlock),
          })),
      },
    };
  },
  readReply: (reply) => ({
    text: blockTextsAt(reply, 'content').join('\n'),
    usage: {
      inputTokens: tokensAt(reply, 'usage.input_tokens'),
      outputTokens: tokensAt(reply, 'usage.output_tokens'),
    },
  }),
  stream: 'sse',
  readEvent: (event) => {
    switch (textAt(event, 'type')) {
      case 'content_block_delta':
        return { text: textAt(event, 'delta.text') };
      case 'message_start':
        return { usage: { inputTokens: tokensAt(event, 'message.usage.input_tokens') } };
      case 'message_delta':
        return { usage: { outputTokens: tokensAt(event, 'usage.output_tokens') } };
      default:
        return {};
    }
  },
};

function toContentBlock(part: AiContentPart) {
  if (part.type === 'text') return part;
  const { mimeType, data } = readDataUrl(part.image_url.url);
  return { type: 'image', source: { type: 'base64', media_type: mimeType, data } };
}

import { readByPath } from '#shared/ai/custom-protocol';

import { textAt, tokensAt } from '../answer-values';
import { joinUrl } from '../transport';
import type { ChatProtocol } from './chat-protocol';

/** Models that reason first know only a temperature of their own, and another name for the limit. */
export const REFUSABLE = ['temperature', 'max_tokens'];

export const openAiCompatibleProtocol: ChatProtocol = {
  request: ({ provider, model, messages, streamed }) => ({
    url: joinUrl(provider.baseUrl, provider.chatPath, '/chat/completions'),
    body: {
      model,
      messages,
      temperature: 0.2,
      stream: streamed,
      // Servers that do not know it ignore it.
      ...(streamed && { stream_options: { include_usage: true } }),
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
